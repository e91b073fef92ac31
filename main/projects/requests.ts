// Answers the requests about local projects and chats. What the store refuses reaches the page as a failure with its text.

import { list, listOf, optional, record, recordOf, text, textOf } from '../../common'
import { ANY_PAGE, answerPages, checked } from '../../runtime/channel-table'
import type { Page, Runtime } from '../../runtime/types'
import type { GivenFiles } from '../files'
import { CHAT, PROJECTS, type NewChatRecord, type ToolRecord } from './channels'
import type { ProjectStore } from './project-store'

const newChatRecord = record<NewChatRecord>({
  role: text,
  text,
  tools: optional(list(value => recordOf(value) as ToolRecord)),
  attachments: value => value,
  notes: optional(list(text)),
})

/** Years of questions; the page draws the last of them. */
const MOST_SHOWN = 10_000

export interface ChatPages {
  /** The file of the document that a page shows: so no page reads or adds to the chats of others. */
  pathOf: (page: Page) => string | undefined
  /** Fails when the page has stored too much. */
  countStored: (page: Page, bytes: number) => void
}

/** Files that go with a question are given to its page again when it is read later, so only those are kept that the user has given. */
export function answerChatRequests(
  { channels }: Runtime,
  store: ProjectStore,
  given: GivenFiles,
  { pathOf, countStored }: ChatPages,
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
      countStored(page, JSON.stringify(said).length)
      const own = listOf(attachments).filter(({ path }) => given.has(page, textOf(path)))
      store.appendChatMessage(chat, { ...said, ...(own.length > 0 && { attachments: own }) })
    }),
    clearChat: ({ chat }) => store.clearChat(chat),
  })
}

export function answerProjectRequests({ channels }: Runtime, store: ProjectStore): void {
  answerPages(channels, PROJECTS, ANY_PAGE, {
    listProjects: () => store.listProjectsSummary(),
    listFiles: checked([record({ projectId: text })], (_, { projectId }) => store.listProjectFiles(projectId)),
    createProject: checked([record({ name: text })], async (_, { name }) => {
      const { id } = store.createProject(name)
      return (await store.listProjectsSummary()).find(project => project.id === id)!
    }),
    renameProject: checked([record({ id: text, name: text })], (_, { id, name }) => store.renameProject(id, name)),
    deleteProject: checked([record({ id: text })], (_, { id }) => store.deleteProject(id)),
    moveFile: checked([record({ filePath: text, projectId: text })], (_, { filePath, projectId }) =>
      store.moveFileToProject(filePath, projectId),
    ),
  })
}
