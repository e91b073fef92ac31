// Answers the requests about local projects and chats. What the store refuses reaches the page as a failure with its text.

import { recordOf } from '../../common'
import type { Runtime } from '../../runtime/types'
import { PROJECT_CHANNELS, type ProjectRequests, type ToolRecord } from './channels'
import type { ProjectStore } from './project-store'

/** The file of a workbook that a page knows by its session only. */
export type SessionPath = (viewId: number, sessionId: string) => string | undefined

export function answerProjectRequests(runtime: Runtime, store: ProjectStore, pathOfSession: SessionPath = () => undefined): void {
  const pathOf = (viewId: number, path: string | undefined, sessionId: string | undefined) =>
    path ?? (sessionId === undefined ? undefined : pathOfSession(viewId, sessionId))

  runtime.channels.answer<ProjectRequests>({
    [PROJECT_CHANNELS.resolveChat]: ({ id }, request) => {
      const { filePath, sessionId, tempChatId } = textFieldsOf(request)
      const path = pathOf(id, filePath, sessionId)
      if (path) return store.resolveChatForFile(path)
      return { projectId: store.ensureDefaultProject().id, chatId: tempChatId ?? `unsaved-${Date.now()}` }
    },
    [PROJECT_CHANNELS.appendChat]: (_, request) => {
      const { projectId, chatId, role, text } = textFieldsOf(request)
      const { tools, attachments } = request as { tools?: unknown; attachments?: unknown }
      const extras = { ...(Array.isArray(tools) && { tools: tools as ToolRecord[] }), ...(attachments !== undefined && { attachments }) }
      store.appendChatMessage(needed(projectId), needed(chatId), { role: needed(role), text: needed(text), ...extras })
    },
    [PROJECT_CHANNELS.loadChat]: (_, request) => {
      const { projectId, chatId } = textFieldsOf(request)
      return store.loadChat(needed(projectId), needed(chatId), limitOf(request))
    },
    [PROJECT_CHANNELS.clearChat]: (_, request) => {
      const { projectId, chatId } = textFieldsOf(request)
      store.clearChat(needed(projectId), needed(chatId))
    },
    [PROJECT_CHANNELS.rebindChat]: ({ id }, request) => {
      const { projectId, tempChatId, newFilePath, newChatId, sessionId } = textFieldsOf(request)
      const path = pathOf(id, newFilePath, sessionId)
      if (path) return store.rebindChatToFile(needed(projectId), needed(tempChatId), path)
      if (newChatId) store.rebindChat(needed(projectId), needed(tempChatId), newChatId)
      return { projectId: needed(projectId), chatId: newChatId ?? needed(tempChatId) }
    },

    [PROJECT_CHANNELS.listProjects]: () => store.listProjectsSummary(),
    [PROJECT_CHANNELS.listFiles]: (_, request) => store.listProjectFiles(needed(textFieldsOf(request).projectId)),
    [PROJECT_CHANNELS.createProject]: (_, request) => {
      const { id } = store.createProject(needed(textFieldsOf(request).name))
      return store.listProjectsSummary().find(project => project.id === id)!
    },
    [PROJECT_CHANNELS.renameProject]: (_, request) => {
      const { id, name } = textFieldsOf(request)
      store.renameProject(needed(id), needed(name))
    },
    [PROJECT_CHANNELS.deleteProject]: (_, request) => store.deleteProject(needed(textFieldsOf(request).id)),
    [PROJECT_CHANNELS.moveFile]: (_, request) => {
      const { filePath, projectId } = textFieldsOf(request)
      store.moveFileToProject(needed(filePath), needed(projectId))
    },
    [PROJECT_CHANNELS.getTimeline]: (_, request) => store.getProjectTimeline(needed(textFieldsOf(request).projectId), limitOf(request)),
  })
}

/** The fields of a page's request that are texts. */
function textFieldsOf(request: unknown): Record<string, string | undefined> {
  return Object.fromEntries(Object.entries(recordOf(request)).filter((field): field is [string, string] => typeof field[1] === 'string'))
}

function needed(text: string | undefined): string {
  if (text === undefined) throw new TypeError('a text is missing in the request')
  return text
}

function limitOf(request: unknown): number | undefined {
  const { limit } = recordOf(request)
  return typeof limit === 'number' && limit >= 0 ? Math.floor(limit) : undefined
}
