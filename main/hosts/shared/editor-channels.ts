// On which every editor's page is heard, whatever it edits: for itself, and for the assistant's panel beside the document.

import { ASSISTANT_CHANNELS } from '../../ai/channels'
import { PROJECT_CHANNELS } from '../../projects/channels'
import { DROP_OPEN_CHANNEL, PAGE_CHANNELS, TABS_CHANNELS } from '../../shell/channels'
import { ATTACHMENT_CHANNELS } from './attachments/channels'

export const EDITOR_CHANNELS: readonly string[] = [
  PAGE_CHANNELS.getLanguage,
  PAGE_CHANNELS.getTheme,
  PAGE_CHANNELS.openSettings,
  TABS_CHANNELS.chromePressed,
  DROP_OPEN_CHANNEL,
  ...ASSISTANT_CHANNELS,
  ...Object.values(ATTACHMENT_CHANNELS),
  PROJECT_CHANNELS.resolveChat,
  PROJECT_CHANNELS.appendChat,
  PROJECT_CHANNELS.loadChat,
  PROJECT_CHANNELS.clearChat,
  PROJECT_CHANNELS.rebindChat,
]
