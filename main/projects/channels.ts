// What pages ask of the local projects and of the chats kept with each document.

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
}

export interface TimelineEntry {
  /** Empty when no file of the project has this chat. */
  filePath: string
  fileName: string
  chatId: string
  ts: string
  role: string
  preview: string
  seq: number
}

/** The first five serve the editors' assistant panels, the others the home screen. */
export const PROJECT_CHANNELS = {
  resolveChat: 'project:resolve-chat',
  appendChat: 'project:append-chat',
  loadChat: 'project:load-chat',
  clearChat: 'project:clear-chat',
  rebindChat: 'project:rebind-chat',
  listProjects: 'project:list',
  listFiles: 'project:list-files',
  createProject: 'project:create',
  renameProject: 'project:rename',
  deleteProject: 'project:delete',
  moveFile: 'project:move-file',
  getTimeline: 'project:timeline',
} as const

export interface ProjectRequests {
  /** A document without a file gets a temporary chat: `rebindChat` moves it to the file after the first save. */
  [PROJECT_CHANNELS.resolveChat]: (request: { filePath?: string; sessionId?: string; tempChatId?: string }) => ChatRef
  [PROJECT_CHANNELS.appendChat]: (request: ChatRef & { role: string; text: string; tools?: ToolRecord[]; attachments?: unknown }) => void
  /** Oldest first; the last 200 when no limit is given. */
  [PROJECT_CHANNELS.loadChat]: (request: ChatRef & { limit?: number }) => ChatRecord[]
  [PROJECT_CHANNELS.clearChat]: (request: ChatRef) => void
  [PROJECT_CHANNELS.rebindChat]: (request: {
    projectId: string
    tempChatId: string
    newFilePath?: string
    newChatId?: string
    sessionId?: string
  }) => ChatRef
  [PROJECT_CHANNELS.listProjects]: () => ProjectSummary[]
  [PROJECT_CHANNELS.listFiles]: (request: { projectId: string }) => string[]
  [PROJECT_CHANNELS.createProject]: (request: { name: string }) => ProjectSummary
  [PROJECT_CHANNELS.renameProject]: (request: { id: string; name: string }) => void
  [PROJECT_CHANNELS.deleteProject]: (request: { id: string }) => void
  [PROJECT_CHANNELS.moveFile]: (request: { filePath: string; projectId: string }) => void
  /** Newest first; 20 when no limit is given. */
  [PROJECT_CHANNELS.getTimeline]: (request: { projectId: string; limit?: number }) => TimelineEntry[]
}
