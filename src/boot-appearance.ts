// Runs inline in the page's head, before the first paint: the stored look, each part on its own, so that
// one broken value doesn't stop the others. The page checks the values once its settings are loaded.
{
  const applyStored = (key: string, apply: (value: unknown, root: HTMLElement) => void): void => {
    try {
      const text = localStorage.getItem(`iptv_${key}`);
      if (text !== null) apply(JSON.parse(text), document.documentElement);
    } catch {
      // No storage or an unreadable value: the page's own default stands.
    }
  };

  applyStored('theme', (theme, root) => {
    if (theme) root.dataset.theme = String(theme);
  });
  applyStored('text_size', (size, root) => {
    if (size) root.dataset.textSize = String(size);
  });
  applyStored('glass_effects', (glass, root) => {
    if (glass === false) root.dataset.glass = 'off';
  });

  // The browser takes its time over the first look into a database: the page's code, still on its way, needs it at once.
  try {
    indexedDB.databases().catch(() => {});
  } catch {
    // An older engine, or no storage.
  }
}
