import { StorageService } from '../storage/storage-service';
import { languageCodes } from './iso-639';

/** The languages that the viewer listens to, the preferred one first, as two-letter codes. */
export function viewerLanguages(): string[] {
  return languageCodes(StorageService.getAudioLanguages() ?? StorageService.getSubtitleLanguagePriority());
}
