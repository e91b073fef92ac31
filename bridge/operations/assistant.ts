// What the assistant's panel asks in every editor's page: answers, the files that go with a question, and the document's conversation.

import { BUILD_BRAND } from '../../common'
import { ASSISTANT } from '../../main/ai/channels'
import { ASSISTANT_FILES } from '../../main/hosts/shared/assistant-files/channels'
import { CHAT } from '../../main/projects/channels'
import { SERVICE_TOOLS } from '../../main/service/editors/channels'
import { PAGE } from '../../main/shell/channels'
import type { PageLink } from '../../runtime/bridge'
import { operationsOf } from '../../runtime/channel-table'

export type AssistantApi = ReturnType<typeof assistantOperations>

export function assistantOperations(link: PageLink) {
  const { openSettings } = operationsOf(link, PAGE)
  return {
    ...operationsOf(link, ASSISTANT),
    ...operationsOf(link, ASSISTANT_FILES),
    ...operationsOf(link, CHAT),
    ...operationsOf(link, SERVICE_TOOLS),
    /** Where the service alone answers, all that it needs is a sign-in. */
    openAssistantSettings: () => openSettings(BUILD_BRAND.hideOstrivanFeatures ? 'account' : 'aiModel'),
    /** Where a dropped or picked file lies; empty for one that a script made. */
    pathOf: (file: File) => link.pathOf(file),
  }
}
