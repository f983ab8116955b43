/** What `npm run package` makes of the built application: packages to install, for the system it runs on. */

import { CONFIG } from './src/config/config.ts';

export default {
  appId: CONFIG.APP_ID,
  productName: CONFIG.APP_NAME,
  // Everything else of the project is for building it. Whole folders stand without a pattern.
  files: ['dist/electron-main.js', 'dist/shared', 'dist/app', '!dist/app/licences.txt', '!node_modules'],
  // Beside the application's archive, where people can read them.
  extraResources: [{ from: 'dist/app/licences.txt', to: 'licences.txt' }],
  extraMetadata: {
    main: 'dist/electron-main.js',
    author: CONFIG.APP_NAME,
    // By this name Linux finds the menu entry of an open window.
    desktopName: 'orvu-iptv.desktop',
    // Debian's packages must name a page, and the application has none.
    homepage: 'http://example.com/no-uri-given',
  },
  directories: { output: 'dist/packages' },
  npmRebuild: false,
  // The tool's default makes AppImages that don't start on systems without FUSE 2, such as today's Ubuntu.
  toolsets: { appimage: '1.0.3' },
  linux: {
    target: ['AppImage', 'deb'],
    executableName: 'orvu-iptv',
    syncDesktopName: true,
    icon: 'assets/icons/orvu-256.png',
    category: 'AudioVideo;Video;TV',
    synopsis: 'Television from your own IPTV service',
    maintainer: CONFIG.APP_NAME,
  },
  win: { target: 'nsis', icon: 'desktop/icons/orvu.ico' },
  mac: { target: 'dmg', icon: 'desktop/icons/orvu.icns', category: 'public.app-category.video' },
};
