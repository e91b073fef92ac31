// What was said about a document, as it lies on disk.

import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { ProjectStore } from '../../main/projects'
import type { FakeRuntime } from './runtime'

/** The assistant has said that the tenant is Ana. Answers what reads the chat's file. */
export function chatAbout(path: string, { program }: FakeRuntime): () => string {
  const { userData } = program.folders
  const projects = new ProjectStore(userData)
  const chat = projects.resolveChatForFile(path)
  projects.appendChatMessage(chat, { role: 'assistant', text: 'The tenant is Ana.' })
  return () => readFileSync(join(userData, 'projects', chat.projectId, 'chats', `${chat.chatId}.jsonl`), 'utf8')
}
