/** XMLTV texts for tests, and the sample provider as the one who sends them. */

import type { Answer } from '../../../tests/provider/answers';
import { provider, setAnswer } from '../../../tests/provider/in-pages';
import { MINUTE } from '../../config/durations';
import { type Channel, newChannel } from '../playlist/channel';

export function channel(name: string, details: Partial<Channel> = {}): Channel {
  return { ...newChannel(name, `http://tv.test/${name}`), playlistIds: ['a'], ...details };
}

/** "20260301093000 +0000" */
export function stamp(time: number): string {
  return `${new Date(time).toISOString().replace(/\D/g, '').slice(0, 14)} +0000`;
}

export function channelXml(id: string, ...names: string[]): string {
  return `<channel id="${id}">${names.map((name) => `<display-name>${name}</display-name>`).join('')}</channel>`;
}

/** Times in minutes from now on. */
export function programmeXml(id: string, title: string, from = -10, minutes = 60): string {
  const start = Date.now() + from * MINUTE;
  const times = `start="${stamp(start)}" stop="${stamp(start + minutes * MINUTE)}"`;
  return `<programme ${times} channel="${id}"><title>${title}</title></programme>`;
}

/** A guide of the provider. `send` changes it, also to a broken answer. */
export async function sendGuide(...elements: string[]) {
  const path = `/guides/${crypto.randomUUID()}.xml`; // other tests have theirs at the same provider
  const answer = (answer: Answer) => setAnswer(path, { ...answer });
  const send = (...elements: string[]) => answer({ status: 200, body: `<tv>${elements.join('\n')}</tv>` });
  await send(...elements);
  return {
    url: provider + path,
    send,
    answer,
    async requests(): Promise<number> {
      const { entries } = await (await fetch(`${provider}/control/log`)).json();
      return entries.filter((entry: { path: string }) => entry.path === path).length;
    },
  };
}
