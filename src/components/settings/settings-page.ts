/** What the settings page consists of: nine categories in one column. */

import { CONFIG } from '../../config/config';
import { colon, listed } from '../../i18n/punctuation';
import { translate } from '../../i18n/translate';
import { channelStore } from '../../services/channels/channel-store';
import { regionLabel } from '../../services/channels/group-label';
import { formatUtcOffset } from '../../services/guide/guide-offset';
import { languageLabel } from '../../services/languages/language-names';
import { isPairingOffered } from '../../services/pairing/pairing-session';
import { reminderStore } from '../../services/reminders/reminder-store';
import { APPEARANCE_SETTINGS } from '../../services/storage/settings/appearance-settings';
import { SOURCE_SETTINGS } from '../../services/storage/settings/source-settings';
import { StorageService } from '../../services/storage/storage-service';
import { html, type SafeMarkup } from '../toolkit/html';
import { type CategoryId, categoryRailMarkup, SETTINGS_CATEGORIES } from './category-rail';
import { buttonMarkup, groupMarkup, rowMarkup, settingRow, settingRows } from './setting-row';

/**
 * Stays in English whatever the language of the interface: aboutCategory sets it beside translated
 * lines without passing it through `translate`.
 */
const TMDB_ATTRIBUTION =
  'This application uses TMDB and the TMDB APIs but is not endorsed, certified, or otherwise approved by TMDB.';

/** The pieces that more belongs to than a row: each draws itself from what is stored. */
export type PagePieces = Record<
  'sources' | 'health' | 'corrections' | 'subtitles' | 'parental' | 'hiddenVersions' | 'tools' | 'advanced',
  { markup(): SafeMarkup }
>;

/**
 * Builds the whole page as markup from what is stored now. The record needs a builder for each
 * CategoryId, so a category that is added to the type without content here doesn't compile.
 */
export function settingsPageMarkup(pieces: PagePieces): SafeMarkup {
  const categories: Record<CategoryId, () => unknown> = {
    general: generalCategory,
    sources: () => sourcesCategory(pieces),
    guide: () => guideCategory(pieces),
    appearance: () => groupMarkup(settingRows('appearance')),
    playback: () => groupMarkup([audioLanguagesRow(), settingRows('playback')]),
    subtitles: () => [pieces.subtitles.markup(), groupMarkup(settingRows('subtitles'))],
    parental: () => pieces.parental.markup(),
    data: () => [
      groupMarkup(
        [settingRows('data'), pieces.hiddenVersions.markup()],
        translate('settings.catalogSection'),
      ),
      pieces.tools.markup(),
      pieces.advanced.markup(),
    ],
    about: aboutCategory,
  };
  // The list from the category rail decides the order of the sections, not the record above. Each
  // builder runs only here, while its section is made, so it sees the stored values of this
  // drawing.
  const blocks = SETTINGS_CATEGORIES.map(
    ({
      id,
      label,
    }) => html`<section class="settings-category" id="settings-${id}" data-settings-category="${id}">
      <h2 class="page-title settings-category-title">${translate(label)}</h2>
      ${categories[id]()}
    </section>`,
  );
  // Save and Cancel stand outside the scrolling column, in a container of their own for the
  // navigation. They therefore don't scroll away with the categories.
  return html`${categoryRailMarkup()}
    <div class="settings-column" data-smooth-scroll>${blocks}</div>
    <div class="settings-actions" data-nav-container>
      ${buttonMarkup('save-settings', translate('settings.saveApply'), 'is-main')}
      ${buttonMarkup('cancel-settings', translate('common.cancel'))}
    </div>`;
}

/** On the button of the live countries. */
export function countriesSummary(): string {
  const chosen = StorageService.getLiveCountries();
  // No stored choice means all countries. An empty list is a choice, though, and goes on to
  // `summary`.
  if (!chosen) return translate('liveCountries.all');
  const regions = new Map(
    channelStore.getLiveRegions().map((region) => [region.region, regionLabel(region)]),
  );
  // A chosen region that the present channels don't have shows its raw code, so the viewer still
  // sees that it is part of the choice.
  return summary(chosen.map((region) => regions.get(region) ?? region));
}

/** On the button of the spoken languages. */
export function audioLanguagesSummary(): string {
  const chosen = StorageService.getAudioLanguages();
  if (!chosen) return translate('settings.audioLanguagesUnset');
  // A label may hold several names with ' / ' between them, and only the first fits the button.
  // The assertion holds because `split` with a limit of 1 still gives one part when the separator
  // doesn't occur.
  return summary(chosen.map((language) => languageLabel(language).split(' / ', 1)[0]!));
}

/**
 * The count is taken at the call. After reminders change, a button that is already drawn needs
 * this label anew.
 */
export function remindersLabel(): string {
  return translate('settings.manageReminders', { count: reminderStore.listManageable().length });
}

/** Up to three names; of more the first two and how many others there are. */
export function summary(names: readonly string[]): string {
  // Three names are all listed; four become two names and '+2'. A '+1' can't occur, since the
  // third name is then written out.
  return names.length <= 3 ? listed(names) : `${listed(names.slice(0, 2))} +${names.length - 2}`;
}

function generalCategory(): SafeMarkup {
  const language = translate('settings.language');
  // In English the word stands once; in German, for example, the title reads 'Sprache / Language'.
  const title = language === 'Language' ? language : `${language} / Language`; // whoever can't read it finds it
  const setup = translate(
    StorageService.getFirstRunSetupDone() ? 'settings.runSetup' : 'settings.runSetupFirst',
  );
  // Drops the first general row because the language row is drawn by hand below, with its
  // two-language title. This holds only while LocalePreference comes first among the general
  // settings: in another order a different row would vanish and the language would appear twice.
  const [, ...others] = settingRows('general');
  // The row is drawn empty, and goes into the page only when pairing is offered. Code that looks
  // for `pair-panel` must therefore expect to find nothing.
  const phone = html`<div class="settings-row" id="pair-panel"></div>`;
  return html`${groupMarkup([
    settingRow(APPEARANCE_SETTINGS.LocalePreference, { title }),
    rowMarkup({ title: '', hint: translate('settings.runSetupHint') }, buttonMarkup('run-setup', setup)),
    others,
  ])}${isPairingOffered() ? groupMarkup(phone, translate('pairing.title')) : null}`;
}

/**
 * Puts the cards of the sources first, then everything that concerns their channels in one group.
 * The id of that group, like the ids of the buttons, is a handle for other code, so a change here
 * has to be made there too.
 */
function sourcesCategory({ sources, health }: PagePieces): SafeMarkup {
  return html`${sources.markup()}
    <p class="settings-note"><b>${translate('settings.streamFormat')}${colon()}</b>${translate(
      'settings.streamFormatHint',
    )}</p>
    ${groupMarkup(
      [
        health.markup(),
        rowMarkup(
          { title: translate('settings.liveCountries'), hint: translate('settings.liveCountriesHint') },
          buttonMarkup('live-countries', countriesSummary()),
        ),
        rowMarkup(
          { title: '', hint: translate('settings.editChannelListHint') },
          buttonMarkup('edit-channel-list', translate('settings.editChannelList')),
        ),
        settingRows('sources'),
        rowMarkup(
          { title: '', hint: translate('settings.resetCustomizationHint') },
          buttonMarkup('reset-customization', translate('settings.resetCustomization'), 'is-danger'),
        ),
      ],
      translate('settings.channels'),
      'channel-customization-settings',
    )}`;
}

function guideCategory({ corrections }: PagePieces): SafeMarkup {
  const offset = StorageService.getEpgTzOffset();
  // Compared with null and not by truthiness, because an offset of 0 is a known time zone as well.
  const zoneHint =
    offset === null
      ? translate('settings.timeZoneUnknown')
      : translate('settings.timeZoneKnown', { offset: formatUtcOffset(offset) });
  // The zone hint replaces the one from the setting's own description, while the title still comes
  // from there. The corrections and the reminders aren't single settings, so their rows are put
  // together by hand.
  return groupMarkup([
    settingRow(SOURCE_SETTINGS.EpgUrl),
    settingRow(SOURCE_SETTINGS.TzMode, { hint: zoneHint }),
    rowMarkup(
      { title: translate('settings.timeCorrection'), hint: translate('settings.timeCorrectionHint') },
      corrections.markup(),
    ),
    rowMarkup(
      { title: translate('reminderManager.title') },
      buttonMarkup('manage-reminders', remindersLabel()),
    ),
  ]);
}

/**
 * A button with a summary is none of the forms that settingControl draws, so this row is made by
 * hand and placed before the playback settings.
 */
function audioLanguagesRow(): SafeMarkup {
  return rowMarkup(
    { title: translate('settings.audioLanguages'), hint: translate('settings.audioLanguagesHint') },
    buttonMarkup('audio-languages', audioLanguagesSummary()),
  );
}

/** What the application is, and whose work is in it. */
function aboutCategory(): SafeMarkup {
  const lines = [
    TMDB_ATTRIBUTION,
    translate('settings.aboutSubtitles'),
    translate('settings.aboutBasedOn'),
    translate('settings.aboutWelcome'),
    translate('settings.aboutPrivacy'),
    translate('settings.aboutSupport'),
  ];
  // The block holds no button. `data-focusable` is what lets the navigation by keys land on it, so
  // that the text can be reached without a pointer.
  return groupMarkup(html`<div class="settings-about focus-ring-only" data-focusable>
    <p class="settings-about-name">${CONFIG.APP_NAME}<span> v${CONFIG.VERSION}</span></p>
    ${lines.map((line) => html`<p>${line}</p>`)}
  </div>`);
}
