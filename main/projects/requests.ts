// Answers the requests about local projects and chats. What the store refuses reaches the page as a failure with its text.

import { list, listOf, optional, record, recordOf, text, textOf } from '../../common'
import { answerPages, checked } from '../../runtime/channel-table'
import type { Page, Runtime } from '../../runtime/types'
import type { GivenFiles } from '../files'
import { CHAT, PROJECT_CHANNELS, type NewChatRecord, type ProjectRequests, type ToolRecord } from './channels'
import type { ProjectStore } from './project-store'

const newChatRecord = record<NewChatRecord>({
  role: text,
  text,
  tools: optional(list(value => recordOf(value) as ToolRecord)),
  attachments: value => value,
})

/** Years of questions; the page draws the last of them. */
const MOST_SHOWN = 10_000

/**
 * `pathOf` tells the file of the document that a page shows, so no page reads or adds to the chats of others. Files that go with a question
 * are given to its page again when it is read later, so only those are kept that the user has given.
 */
export function answerChatRequests(
  { channels }: Runtime,
  store: ProjectStore,
  given: GivenFiles,
  pathOf: (page: Page) => string | undefined,
): void {
  const chats = { of: (page: Page) => ({ page, chat: store.chatOfPage(page.id, pathOf(page)) }) }
  answerPages(channels, CHAT, chats, {
    loadChat({ page, chat }) {
      const loaded = store.loadChat(chat, MOST_SHOWN)
      given.add(
        page,
        loaded.records.flatMap(({ attachments }) => listOf(attachments).map(({ path }) => textOf(path))),
      )
      return loaded
    },
    appendChat: checked([newChatRecord], ({ page, chat }, { attachments, ...said }) => {
      const own = listOf(attachments).filter(({ path }) => given.has(page, textOf(path)))
      store.appendChatMessage(chat, { ...said, ...(own.length > 0 && { attachments: own }) })
    }),
    clearChat: ({ chat }) => store.clearChat(chat),
  })
}

export function answerProjectRequests({ channels }: Runtime, store: ProjectStore): void {
  channels.answer<ProjectRequests>({
    [PROJECT_CHANNELS.listProjects]: () => store.listProjectsSummary(),
    [PROJECT_CHANNELS.listFiles]: (_, request) => store.listProjectFiles(needed(textFieldsOf(request).projectId)),
    [PROJECT_CHANNELS.createProject]: async (_, request) => {
      const { id } = store.createProject(needed(textFieldsOf(request).name))
      return (await store.listProjectsSummary()).find(project => project.id === id)!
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
