// What pages ask of the local projects and of the chats kept with each document.

import { channelTable, form } from '../../runtime/channel-table'

export interface ProjectEntry {
  id: string
  name: string
  /** Times are ISO texts in UTC. */
  createdAt: string
  updatedAt: string
}

export interface ProjectData extends ProjectEntry {
  /** Every file that ever joined, in order of joining; some may be gone. */
  files: string[]
}

export interface ProjectSummary extends ProjectEntry {
  /** Files that exist now. */
  fileCount: number
  lastActiveAt: string
  isDefault: boolean
}

export interface ChatRef {
  projectId: string
  chatId: string
}

/** One use of a tool by the assistant; what else it holds is kept unchanged. */
export interface ToolRecord {
  input?: string
  output?: string
  [field: string]: unknown
}

export interface ChatRecord {
  /** Position in the chat, from 0. */
  seq: number
  ts: string
  /** "user", "assistant" or another. */
  role: string
  text: string
  fileRef?: unknown
  tools?: ToolRecord[]
  attachments?: unknown
  /** What the program told below an answer, such as which clauses were changed. The model reads none of it. */
  notes?: readonly string[]
}

export interface LoadedChat {
  /** Oldest first. */
  records: ChatRecord[]
  /** The file of the chat cannot be read now: what was said earlier is missing. */
  isIncomplete?: true
}

export type NewChatRecord = Pick<ChatRecord, 'role' | 'text' | 'tools' | 'attachments' | 'notes'>

/** What the page of an editor may ask: the chat is always that of the document that it shows. */
export const CHAT = channelTable('chat', {
  requests: {
    loadChat: form<() => LoadedChat>(),
    appendChat: form<(record: NewChatRecord) => void>(),
    clearChat: form<() => void>(),
  },
})

/** What the home screen asks. */
export const PROJECTS = channelTable('project', {
  requests: {
    listProjects: form<() => ProjectSummary[]>('project:list'),
    listFiles: form<(request: { projectId: string }) => string[]>('project:list-files'),
    createProject: form<(request: { name: string }) => ProjectSummary>('project:create'),
    renameProject: form<(request: { id: string; name: string }) => void>('project:rename'),
    deleteProject: form<(request: { id: string }) => void>('project:delete'),
    moveFile: form<(request: { filePath: string; projectId: string }) => void>('project:move-file'),
  },
})
