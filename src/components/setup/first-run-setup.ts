/** A few questions after the first channels have come: countries, languages, and where to begin. */

import { translate } from '../../i18n/translate';
import { channelStore } from '../../services/channels/channel-store';
import { homeCountry } from '../../services/channels/countries';
import type { StartupSection } from '../../services/storage/settings/live-settings';
import { StorageService } from '../../services/storage/storage-service';
import { ChecklistPicker } from '../toolkit/checklist-picker';
import type { KeyAction } from '../toolkit/key-action';
import {
  audioLanguagesPickerConfig,
  liveCountriesPickerConfig,
  type PickerConfig,
  startSectionPickerConfig,
  subtitleLanguagesPickerConfig,
} from './picker-configs';

export interface FirstRunSetupHandlers {
  onFinished(): void;
  /** The sections that the application could open with. */
  startupSections(): readonly StartupSection[];
}

interface Question {
  /** Made when the question comes up: it depends on the answers before. */
  ask(): PickerConfig;
  /** Null means all. */
  answer(selection: readonly string[] | null): void;
}

export class FirstRunSetup {
  private readonly picker = new ChecklistPicker();
  private active = false;

  constructor(private readonly handlers: FirstRunSetupHandlers) {}

  get visible(): boolean {
    return this.active;
  }

  /** Shows the first question; false when it runs already, or was done before and isn't forced. */
  start(force = false): boolean {
    if (this.active || (!force && StorageService.getFirstRunSetupDone())) return false;
    this.active = true;
    this.show(this.questions(), 0);
    return true;
  }

  /** True while questions are open: they take every action. */
  handleAction(action: KeyAction): boolean {
    if (!this.active) return false;
    this.picker.handleAction(action);
    return true;
  }

  finish(): void {
    this.active = false;
    StorageService.setFirstRunSetupDone(true);
    this.handlers.onFinished();
  }

  private show(questions: readonly Question[], index: number): void {
    const question = questions[index];
    if (!question) {
      this.finish();
      return;
    }
    const config = question.ask();
    const step = { step: index + 1, total: questions.length, title: config.title };
    const next = () => this.show(questions, index + 1);
    this.picker.show({
      ...config,
      title: translate('setup.step', step),
      skipLabel: translate('setup.skip'),
      doneLabel: translate('setup.continue'),
      focusDoneWhenChosen: true,
      onBack: () => this.finish(),
      onSkip: next,
      onDone: (selection) => {
        question.answer(selection);
        next();
      },
    });
  }

  private questions(): Question[] {
    const sections = this.handlers.startupSections();
    return [
      ...(channelStore.getLiveRegions().length > 0 ? [this.countries()] : []),
      SUBTITLE_LANGUAGES,
      AUDIO_LANGUAGES,
      ...(sections.length > 1 ? [startSection(sections)] : []),
    ];
  }

  private countries(): Question {
    return {
      ask: () => liveCountriesPickerConfig(StorageService.getLiveCountries() ?? homeRegion()),
      answer: (selection) => {
        // The next question doesn't wait for the list.
        void channelStore.setLiveCountries(selection);
      },
    };
  }
}

const SUBTITLE_LANGUAGES: Question = {
  ask: subtitleLanguagesPickerConfig,
  answer: (selection) => {
    if (selection?.length) StorageService.setSubtitleLanguagePriority(selection);
  },
};

const AUDIO_LANGUAGES: Question = {
  ask: audioLanguagesPickerConfig,
  answer: (selection) => StorageService.setAudioLanguages(selection),
};

function startSection(sections: readonly StartupSection[]): Question {
  return {
    ask: () => startSectionPickerConfig(sections),
    answer: (selection) => {
      const chosen = sections.find((section) => section === selection?.[0]);
      if (chosen) StorageService.setStartupSection(chosen);
    },
  };
}

/** The viewer's own country as the opening choice, if there are channels of it; else all. */
function homeRegion(): string[] | null {
  const home = homeCountry();
  const found = channelStore
    .getLiveRegions()
    .find(({ country, region }) => home !== '' && (country === home || region === home));
  return found ? [found.region] : null;
}
