/** PlayReady licences for streams that a webOS television plays itself, by the television's own DRM service. */

import { CONFIG } from '../../../config/config';
import { callLuna, hasLunaBridge, type LunaCall, type LunaReply } from '../../../platform/luna-bridge';
import { createLogger } from '../../../services/log/logger';

export interface PlayReadyLicense {
  /** Either may be empty. */
  licenseUrl: string;
  customData: string;
}

export interface RightsError {
  errorState: number;
  contentId: string;
}

/** What the service holds for one stream. */
interface DrmClient {
  readonly id: string;
  /** Of the messages that the service took; its errors name them. */
  readonly messageIds: Set<unknown>;
  rightsErrors?: LunaCall;
}

const DRM_SERVICE = 'luna://com.webos.service.drm';
const DRM_SYSTEM_ID = 'urn:dvb:casystemid:19219';
const MESSAGE_TYPE = 'application/vnd.ms-playready.initiator+xml';
const NAMESPACE = 'http://schemas.microsoft.com/DRM/2007/03/protocols/';

const log = createLogger('PlayReady');

export class PlayReadyClient {
  private client: DrmClient | null = null;
  /** Ends with the next request, or when the licence isn't needed any more. */
  private request = new AbortController();

  /** The client id that the stream has to name; null when a newer call came in between. */
  async prepare(
    license: PlayReadyLicense,
    onRightsError: (error: RightsError) => void,
  ): Promise<string | null> {
    const { signal } = this.newRequest();
    await this.unload();
    if (signal.aborted) return null;
    try {
      const id = await loadClient();
      if (signal.aborted) {
        await callDrm('unload', { clientId: id }); // nobody else knows of it
        return null;
      }
      const client: DrmClient = { id, messageIds: new Set() };
      this.client = client;
      client.rightsErrors = followRightsErrors(client, signal, onRightsError);
      for (const message of initiatorMessages(license)) {
        await sendMessage(client, message);
        if (signal.aborted) return null;
      }
      return id;
    } catch (error) {
      if (!signal.aborted) await this.drop();
      throw error;
    }
  }

  /** Drops the current client, if any. */
  release(): void {
    this.newRequest();
    void this.drop();
  }

  private newRequest(): AbortController {
    this.request.abort();
    this.request = new AbortController();
    return this.request;
  }

  /** Unloads the client whatever the service answers. */
  private async drop(): Promise<void> {
    await this.unload().catch((error) => log.warn('DRM client unload failed', error));
  }

  private async unload(): Promise<void> {
    const { client } = this;
    this.client = null;
    client?.rightsErrors?.cancel();
    if (client && hasLunaBridge()) await callDrm('unload', { clientId: client.id });
  }
}

async function loadClient(): Promise<string> {
  if (!hasLunaBridge()) throw new Error('webOS DRM service is unavailable');
  const { clientId } = await callDrm('load', { drmType: 'playready', appId: CONFIG.APP_ID });
  if (typeof clientId !== 'string' || !clientId) throw new Error('DRM service returned no clientId');
  return clientId;
}

function followRightsErrors(
  { id, messageIds }: DrmClient,
  signal: AbortSignal,
  onRightsError: (error: RightsError) => void,
): LunaCall {
  return callLuna(DRM_SERVICE, {
    method: 'getRightsError',
    parameters: { clientId: id },
    subscribe: true,
    onSuccess: ({ errorState, contentId }) => {
      if (signal.aborted || typeof errorState !== 'number' || !messageIds.has(contentId)) return;
      onRightsError({ errorState, contentId: String(contentId) });
    },
    onFailure: ({ errorCode }) => {
      if (!signal.aborted) log.warn('Rights-error subscription failed', `code=${errorCode ?? ''}`);
    },
  });
}

async function sendMessage({ id, messageIds }: DrmClient, msg: string): Promise<void> {
  const { resultCode, msgId } = await callDrm('sendDrmMessage', {
    clientId: id,
    msgType: MESSAGE_TYPE,
    msg,
    drmSystemId: DRM_SYSTEM_ID,
  });
  if ((resultCode ?? 0) !== 0) throw new Error(`PlayReady message failed with result ${resultCode}`);
  if (msgId !== undefined) messageIds.add(msgId);
}

function callDrm(method: string, parameters: LunaReply): Promise<LunaReply> {
  return new Promise((resolve, reject) => {
    callLuna(DRM_SERVICE, {
      method,
      parameters,
      onSuccess: resolve,
      onFailure: ({ errorText }) => reject(new Error(errorText ? String(errorText) : `${method} failed`)),
    });
  });
}

/** The licence server is always named, if only to forget the one before. */
function initiatorMessages({ licenseUrl, customData }: PlayReadyLicense): string[] {
  const server = initiator('LicenseServerUriOverride', 'LA_URL', licenseUrl);
  return customData ? [server, initiator('SetCustomData', 'CustomData', customData)] : [server];
}

function initiator(action: string, field: string, text: string): string {
  const body = `<${action}><${field}>${escapeXml(text)}</${field}></${action}>`;
  return `<?xml version="1.0" encoding="utf-8"?><PlayReadyInitiator xmlns="${NAMESPACE}">${body}</PlayReadyInitiator>`;
}

function escapeXml(text: string): string {
  return text
    .replaceAll('&', '&amp;')
    .replaceAll('<', '&lt;')
    .replaceAll('>', '&gt;')
    .replaceAll('"', '&quot;')
    .replaceAll("'", '&apos;');
}
