import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { INDEX_RULES_VERSION } from '../../../services/catalog/index-freshness';
import { storeCatalogIndex } from '../../../services/catalog/stored-index';
import * as versionFacts from '../../../services/media/version-facts';
import { StorageService } from '../../../services/storage/storage-service';
import { account, copies, facts, standInView, storeFacts } from './versions.fixture';

vi.mock('../../../services/media/version-facts', { spy: true });

beforeEach(() => StorageService.setAudioLanguages(['de']));
afterEach(async () => {
  vi.restoreAllMocks();
  document.body.replaceChildren();
  localStorage.clear();
});

/** Reads each copy when the test says so. */
function readSlowly(): (id: string, ...languages: string[]) => void {
  // Does nothing until a probe begins and puts the real function here. That is why the caller gets
  // a wrapper that looks the variable up at each call, not the function itself.
  let read = (_id: string, ..._languages: string[]) => {};
  vi.mocked(versionFacts.probeVersionFacts).mockImplementation(async (items, _signal, onFacts) => {
    let left = items.length;
    await new Promise<void>((resolve) => {
      read = (id, ...languages) => {
        const record = facts(languages);
        // Stored before the callback is told, so whatever it redraws can already find the facts.
        // Each id should be read once, as a repeat would also count towards the end of the probe.
        storeFacts(id, record);
        onFacts(items.find(({ itemId }) => itemId === id)!, record);
        if (--left === 0) resolve();
      };
    });
  });
  return (id, ...languages) => read(id, ...languages);
}

const buttons = (container: HTMLElement, wanted = '[data-version-id]') =>
  [...container.querySelectorAll<HTMLElement>(wanted)].map(({ dataset }) => dataset.versionId);

test.each([false, true])(
  'copies are read, then the best one shows; chosen by the viewer: %s',
  async (isChosen) => {
    const read = readSlowly();
    const group = copies('One - Dune', 'Two - Dune', 'Three - Dune');
    const { host, versions, opened } = standInView([group]);
    const { container } = host;
    await versions.openGroup(group);
    const onProbed = vi.fn();
    // Not awaited, since it ends after the third read below. The probe has to start within this
    // call, or the reads that follow would meet the empty function and be lost.
    const probing = versions.probeCurrentGroupVersions(group, new AbortController().signal, onProbed);
    if (isChosen) versions.select(container.querySelector<HTMLElement>('[data-version-id="2"]')!);

    read('1', 'fre');
    read('3', 'ger');
    // Two of three copies are known, and the German one would already win, but buttons don't move
    // under the viewer until the last one is read.
    expect(buttons(container)).toEqual(['1', '2', '3']);
    expect(container.textContent).toContain('Checking versions…');
    read('2', 'eng');
    await probing;
    expect(onProbed).toHaveBeenCalledTimes(4);
    expect(buttons(container)).toEqual(['3', '1', '2']);
    expect(container.textContent).not.toContain('Checking versions…');
    // Copy 1 opens first in both cases. Copy 3 has the preferred German audio and takes over by
    // itself, unless the viewer has picked copy 2; it is recommended either way.
    expect(opened).toEqual(isChosen ? ['1', '2'] : ['1', '3']);
    expect(buttons(container, '.is-active')).toEqual(opened.slice(-1));
    expect(buttons(container, '.is-recommended')).toEqual(['3']);
  },
);

test('eight copies show six until the others are asked for', async () => {
  const group = copies(...Array.from({ length: 8 }, (_, index) => `V${index} - Dune`));
  // Nine entries but eight ids: the repeat must add no button and must not turn the "+2" below
  // into "+3".
  group.versions.push({ ...group.versions[0]!, categoryId: '2' }); // listed twice
  const { host, versions } = standInView([group]);
  await versions.openGroup(group);
  expect(buttons(host.container)).toHaveLength(6);
  const more = host.container.querySelector<HTMLElement>('[data-key="ver-more"]')!;
  expect(more.textContent).toBe('+2 more versions');
  versions.select(more);
  expect(buttons(host.container)).toHaveLength(8);
  // Focus goes to the first button that was not there before, as ids count from 1 and six were
  // shown.
  expect(host.nav.focused?.dataset.versionId).toBe('7');
});

test('a kind of copies is hidden, and shown again', async () => {
  const group = copies('DE - Dune', 'EN - Dune', 'FR - Dune');
  const { host, versions, opened } = standInView([group]);
  await storeCatalogIndex(account.id, {
    ...{ kind: 'movies', entries: group.versions, syncedAt: Date.now(), rulesVersion: INDEX_RULES_VERSION },
    categories: [{ id: '1', name: 'New', ruleId: '', count: 3 }],
  });
  // Flips the given kinds in the checklist, which opens with a delay, and closes it again. Rows
  // are looked up anew for each kind, so a redraw after a click leaves no stale element in hand.
  const toggle = async (...kinds: string[]) => {
    versions.select(host.container.querySelector<HTMLElement>('[data-key="ver-hide"]')!);
    await vi.waitFor(() => expect(versions.overlay.visible).toBe(true));
    for (const kind of kinds) {
      const rows = [...document.querySelectorAll<HTMLElement>('.checklist-picker-option')];
      rows.find(({ textContent }) => textContent === kind)!.click();
    }
    versions.overlay.handleAction('back');
  };
  // No copy of this title is of this kind, so the list must carry it along untouched through each
  // change below.
  StorageService.setHiddenVersionTags(account.id, ['IT']);

  await versions.openGroup(group);
  await toggle('DE');
  expect(StorageService.getHiddenVersionTags(account.id)).toEqual(['IT', 'DE']);
  expect(opened).toEqual(['1', '2']); // its page gave way to the next best one
  expect(buttons(host.container)).toEqual(['2', '3']);
  await versions.openGroup(group);
  expect(buttons(host.container)).toEqual(['2', '3']);

  await toggle('DE', 'FR');
  // DE was hidden and comes back, FR goes: one visit to the checklist can do both.
  expect(StorageService.getHiddenVersionTags(account.id)).toEqual(['IT', 'FR']);
  expect(buttons(host.container).sort()).toEqual(['1', '2']);
  // Now DE, EN and FR are all hidden. With no copy left to show, the page goes back, and opening
  // the group again opens nothing.
  await toggle('DE', 'EN');
  expect(host.onBack).toHaveBeenCalledOnce();
  opened.length = 0;
  await versions.openGroup(group);
  expect(opened).toEqual([]);
});
