/** The application's window, drawn by Electron. */

import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath, pathToFileURL } from 'node:url';
import { app, BrowserWindow, Menu, net, protocol, screen, session, shell } from 'electron';
import { CONFIG } from '../src/config/config.ts';
import { resolveAppFile } from './app-server.ts';
import { profileFolder } from './profile.ts';
import {
  ELECTRON_ORIGIN,
  externalLink,
  hostKey,
  MediaAccounts,
  mayNavigate,
  PAGE_HEIGHT,
  PAGE_WIDTH,
  WINDOW_PATH,
  withOwnUserAgent,
} from './window-rules.ts';

const APP_DIR = fileURLToPath(new URL('app', import.meta.url));
/**
 * The URL's protocol ends in a colon that Electron's scheme names lack: 'https:' would become
 * 'https'.
 */
const SCHEME = new URL(ELECTRON_ORIGIN).protocol.slice(0, -1);
/** All that the page and its trailers may use beyond the ordinary. */
const PERMISSIONS: ReadonlySet<string> = new Set(['persistent-storage', 'mediaKeySystem', 'fullscreen']);
const IS_MAC = process.platform === 'darwin';

// A standard and secure origin gives the page its storage, its worker and its requests.
protocol.registerSchemesAsPrivileged([
  {
    scheme: SCHEME,
    privileges: {
      standard: true,
      secure: true,
      supportFetchAPI: true,
      corsEnabled: true,
      stream: true,
      codeCache: true,
    },
  },
]);
app.setName(CONFIG.APP_NAME);
app.setAppUserModelId(CONFIG.APP_ID); // the installed shortcut's: Windows takes its window for the same program
const profile = profileFolder();
mkdirSync(profile, { recursive: true }); // nobody else does when this is the program that was started
// Must precede the lock below, which Electron ties to this folder, and the ready event, after
// which the session already stores its data there.
app.setPath('userData', profile);
app.commandLine.appendSwitch('autoplay-policy', 'no-user-gesture-required');
app.commandLine.appendSwitch('disable-features', 'LocalNetworkAccessChecks'); // providers may stand at home

// A second start doesn't get the lock: it quits, while the first one receives 'second-instance'
// and raises its window. AppWindow.raise in electron-window.ts relies on this.
if (app.requestSingleInstanceLock()) {
  app.on('second-instance', raiseWindow);
  app.on('window-all-closed', () => app.quit());
  app.whenReady().then(() => {
    Menu.setApplicationMenu(
      IS_MAC
        ? Menu.buildFromTemplate([
            { role: 'appMenu' },
            { label: 'View', submenu: [{ role: 'togglefullscreen' }] },
            { role: 'windowMenu' },
          ])
        : null,
    );
    // These three come before the window, so that its first request already finds the scheme
    // served, the headers completed and the permissions limited.
    serveApp();
    completeRequests();
    limitPermissions();
    createWindow();
  });
} else {
  app.quit();
}

/**
 * Focus alone would leave a minimized window in the task bar, so it is restored first. Without a
 * window nothing happens.
 */
function raiseWindow(): void {
  const [window] = BrowserWindow.getAllWindows();
  if (window?.isMinimized()) window.restore();
  window?.focus();
}

function serveApp(): void {
  protocol.handle(SCHEME, ({ url }) => {
    const file = resolveAppFile(url, APP_DIR);
    if (file === null) return new Response('Not found', { status: 404 });
    return net.fetch(pathToFileURL(file).href);
  });
}

function completeRequests(): void {
  const accounts = new MediaAccounts();
  // Electron keeps one such listener per session, so another registration would replace this one.
  // Each request waits until answer is called.
  session.defaultSession.webRequest.onBeforeSendHeaders(({ url, resourceType, requestHeaders }, answer) => {
    const lent = accounts.lend(url, resourceType === 'media', requestHeaders);
    // The first result that isn't null or undefined is sent as the full set of headers; the sets
    // aren't merged. Without either, the request's own headers pass unchanged.
    answer({ requestHeaders: withOwnUserAgent(requestHeaders) ?? lent ?? requestHeaders });
  });
}

/**
 * The request handler decides when a page asks for a permission, the check handler when its state
 * is merely looked up. Both use the same list so that their answers agree.
 */
function limitPermissions(): void {
  session.defaultSession.setPermissionRequestHandler((_page, permission, answer) =>
    answer(PERMISSIONS.has(permission)),
  );
  session.defaultSession.setPermissionCheckHandler((_page, permission) => PERMISSIONS.has(permission));
}

/**
 * Needs the ready event, as the screen module does. The size is the page's, cut to the work area
 * in each direction: 1366x728 of room gives 1366x728, 2560x1400 gives 1920x1080.
 */
function createWindow(): BrowserWindow {
  const room = screen.getPrimaryDisplay().workAreaSize;
  const window = new BrowserWindow({
    width: Math.min(room.width, PAGE_WIDTH),
    height: Math.min(room.height, PAGE_HEIGHT),
    useContentSize: true,
    backgroundColor: '#000000',
    title: CONFIG.APP_NAME,
    icon: join(APP_DIR, 'icons', 'orvu-256.png'),
    show: false,
    autoHideMenuBar: true,
    webPreferences: {
      contextIsolation: true,
      sandbox: true,
      nodeIntegration: false,
      webSecurity: false,
      allowRunningInsecureContent: true,
      backgroundThrottling: false,
      enableBlinkFeatures: 'AudioVideoTracks',
    },
  });
  const { webContents } = window;
  // The window stays hidden until its first picture is ready. The message exists only when the
  // parent opened an IPC channel; openElectronWindow takes it as the sign that the window is open.
  window.once('ready-to-show', () => {
    window.show();
    process.send?.('open'); // to the program that started this one
  });
  // Sees keys before the page does; those that hostKey claims never reach it.
  webContents.on('before-input-event', (event, input) => {
    if (input.type !== 'keyDown') return;
    const use = hostKey(input, { isMac: IS_MAC, isPackaged: app.isPackaged });
    if (use === null) return;
    event.preventDefault();
    // A held key is still kept from the page, but acts only once; otherwise full screen would flip
    // with each repeat.
    if (input.isAutoRepeat) return;
    if (use === 'full-screen') window.setFullScreen(!window.isFullScreen());
    else webContents.toggleDevTools();
  });
  // No window is ever opened from here: an address that externalLink accepts goes to the system's
  // browser, any other is dropped.
  webContents.setWindowOpenHandler(({ url }) => {
    const link = externalLink(url);
    if (link) void shell.openExternal(link);
    return { action: 'deny' };
  });
  webContents.on('will-frame-navigate', (event) => {
    // The page's own frame is one level down; what lies deeper was embedded by it.
    const isPage = event.isMainFrame || event.frame?.parent === webContents.mainFrame;
    if (!mayNavigate(event.url, ELECTRON_ORIGIN, !isPage)) event.preventDefault();
  });
  void window.loadURL(`${ELECTRON_ORIGIN}${WINDOW_PATH}`);
  return window;
}
