// The chats that the assistant's panel keeps with each document.

import { PROJECT_CHANNELS as PROJECT, type ChatRecord, type ChatRef, type ProjectRequests } from '../../main/projects/channels'
import type { PageLink } from '../../runtime/bridge'
import { asking, done, listOf } from './ask'

type RequestOf<Name extends keyof typeof PROJECT> = Parameters<ProjectRequests[(typeof PROJECT)[Name]]>[0]

export type ChatApi = ReturnType<typeof chatOperations>

export function chatOperations(link: PageLink) {
  const ask = asking<ProjectRequests>(link)
  return {
    resolveChat: async (request: RequestOf<'resolveChat'>) => (await ask(PROJECT.resolveChat, request)) as ChatRef,
    appendChat: (request: RequestOf<'appendChat'>) => done(ask(PROJECT.appendChat, request)),
    loadChat: async (request: RequestOf<'loadChat'>) => listOf<ChatRecord>(await ask(PROJECT.loadChat, request)),
    clearChat: (request: RequestOf<'clearChat'>) => done(ask(PROJECT.clearChat, request)),
    rebindChat: async (request: RequestOf<'rebindChat'>) => (await ask(PROJECT.rebindChat, request)) as ChatRef,
  }
}
