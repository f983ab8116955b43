/** The application's window, drawn by Electron. */

import { dirname, join } from 'node:path';
import { fileURLToPath, pathToFileURL } from 'node:url';
import { app, BrowserWindow, Menu, net, protocol, screen, session, shell } from 'electron';
import { resolveAppFile } from './app-files.ts';
import { WINDOW_PATH } from './app-window.ts';
import { profileFolder } from './profile-folder.ts';
import {
  externalLink,
  hostKey,
  MediaAccounts,
  mayNavigate,
  PAGE_HEIGHT,
  PAGE_WIDTH,
  withOwnUserAgent,
} from './window-rules.ts';

const APP_DIR = join(dirname(fileURLToPath(import.meta.url)), 'app');
const SCHEME = 'app';
const ORIGIN = `${SCHEME}://orvu`;
const IS_MAC = process.platform === 'darwin';

// A standard and secure origin gives the page its storage, its worker and its requests.
protocol.registerSchemesAsPrivileged([
  {
    scheme: SCHEME,
    privileges: { standard: true, secure: true, supportFetchAPI: true, corsEnabled: true, stream: true },
  },
]);
app.setName('Orvu IPTV');
app.setPath('userData', profileFolder());
app.commandLine.appendSwitch('autoplay-policy', 'no-user-gesture-required');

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
    serveApp();
    completeRequests();
    createWindow();
  });
} else {
  app.quit();
}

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
  session.defaultSession.webRequest.onBeforeSendHeaders(({ url, resourceType, requestHeaders }, answer) => {
    const lent = accounts.lend(url, resourceType === 'media', requestHeaders);
    answer({ requestHeaders: withOwnUserAgent(requestHeaders) ?? lent ?? requestHeaders });
  });
}

function createWindow(): BrowserWindow {
  const room = screen.getPrimaryDisplay().workAreaSize;
  const window = new BrowserWindow({
    width: Math.min(room.width, PAGE_WIDTH),
    height: Math.min(room.height, PAGE_HEIGHT),
    useContentSize: true,
    backgroundColor: '#000000',
    title: 'Orvu IPTV',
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
  window.once('ready-to-show', () => window.show());
  webContents.on('before-input-event', (event, input) => {
    if (input.type !== 'keyDown') return;
    const use = hostKey(input, { isMac: IS_MAC, isPackaged: app.isPackaged });
    if (use === null) return;
    event.preventDefault();
    if (use === 'full-screen') window.setFullScreen(!window.isFullScreen());
    else webContents.toggleDevTools();
  });
  webContents.setWindowOpenHandler(({ url }) => {
    const link = externalLink(url);
    if (link) void shell.openExternal(link);
    return { action: 'deny' };
  });
  webContents.on('will-frame-navigate', (event) => {
    // The page's own frame is one level down; what it embeds may go where it likes.
    const isPage = event.isMainFrame || event.frame?.parent === webContents.mainFrame;
    if (isPage && !mayNavigate(event.url, ORIGIN)) event.preventDefault();
  });
  void window.loadURL(`${ORIGIN}${WINDOW_PATH}`);
  return window;
}
