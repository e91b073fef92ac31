// What the assistant's panel asks in every editor's page.

import { BUILD_BRAND } from '../../common'
import {
  AI_CHANNELS as AI,
  AI_EVENTS,
  type AgentImage,
  type AiReadiness,
  type AiRequests,
  type AiSettings,
  type AiStreamChunk,
  type AiStreamRequest,
  type ImageSearchResult,
  type WebSearchResult,
} from '../../main/ai/channels'
import { PAGE_CHANNELS, type PageRequests } from '../../main/shell/channels'
import type { PageLink } from '../../runtime/bridge'
import { asking, done } from './ask'

export type AssistantApi = ReturnType<typeof assistantOperations>

export function assistantOperations(link: PageLink) {
  const ask = asking<AiRequests>(link)
  const askShell = asking<PageRequests>(link)
  return {
    assistantReadiness: async () => (await ask(AI.readiness)) as AiReadiness,
    /** Where the service alone answers, all that it needs is a sign-in. */
    openAssistantSettings: () => done(askShell(PAGE_CHANNELS.openSettings, BUILD_BRAND.hideOstrivanFeatures ? 'account' : 'aiModel')),
    getAiSettings: async () => (await ask(AI.getSettings)) as AiSettings,
    /** Ends after the last piece; the pieces come to `onAnswerChunk`. */
    streamAnswer: (request: AiStreamRequest) => done(ask(AI.stream, request)),
    cancelAnswer: (requestId: string) => done(ask(AI.cancelStream, requestId)),
    onAnswerChunk: (handler: (chunk: AiStreamChunk) => void) =>
      link.listen(AI_EVENTS.streamChunk, chunk => handler(chunk as AiStreamChunk)),
    searchWeb: async (query: string, maximum?: number) => (await ask(AI.webSearch, query, maximum)) as WebSearchResult,
    searchImages: async (query: string, maximum?: number) => (await ask(AI.imageSearch, query, maximum)) as ImageSearchResult,
    fetchRemoteImage: async (url: string) => (await ask(AI.fetchImage, url)) as AgentImage | null,
  }
}
