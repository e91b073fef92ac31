import { writeFileSync } from 'node:fs'
import { HOME } from '../../../main/shell/channels'
import { type Desk, documentsOf } from '../desk'
import { NEW, OLD, succeeds, type Writer } from './writer'

export const PROJECT_WRITERS: readonly Writer[] = [
  {
    name: 'a chat',
    async begin(desk) {
      return begunChat(desk, chat => {
        desk.projects.appendChatMessage(chat, { role: 'assistant', text: NEW })
        // What cannot be written now is written with the next message, and nobody is told.
        return false
      })
    },
    find: findProjects,
  },
  {
    name: 'a new project',
    async begin(desk) {
      return begunChat(desk, () => void desk.projects.createProject('Claim'))
    },
    find: findProjects,
  },
  {
    name: 'the name of a project',
    async begin(desk) {
      return begunChat(desk, (_, projectId) => desk.projects.renameProject(projectId, 'Claim'))
    },
    find: findProjects,
  },
  {
    name: 'a file that changes its project',
    async begin(desk) {
      return begunChat(desk, () => desk.projects.moveFileToProject(desk.path('notes.md'), 'default'))
    },
    find: findProjects,
  },
  {
    name: 'a deleted project',
    async begin(desk) {
      return begunChat(desk, (_, projectId) => desk.projects.deleteProject(projectId))
    },
    find: findProjects,
  },
  {
    name: 'a file with another name',
    async begin(desk) {
      const page = desk.shell.window!.page
      return begunChat(desk, () => succeeds(desk.runtime.ask(page, HOME.requests.renameFile, desk.path('notes.md'), 'letter.md')))
    },
    find: findProjects,
  },
  {
    name: 'the copy of a file',
    async begin(desk) {
      const page = desk.shell.window!.page
      return begunChat(desk, () => desk.runtime.ask(page, HOME.requests.duplicateFile, desk.path('notes.md')))
    },
    find: findProjects,
  },
]

type ChatPlace = ReturnType<Desk['projects']['resolveChatForFile']>

async function begunChat({ projects, path }: Desk, work: (chat: ChatPlace, projectId: string) => unknown): Promise<() => Promise<unknown>> {
  writeFileSync(path('notes.md'), OLD)
  const { id } = projects.createProject('Lease')
  projects.moveFileToProject(path('notes.md'), id)
  const chat = projects.resolveChatForFile(path('notes.md'))
  projects.appendChatMessage(chat, { role: 'assistant', text: OLD })
  return async () => work(chat, id)
}

async function findProjects(desk: Desk): Promise<unknown> {
  const { projects } = desk
  const files = await documentsOf(desk)
  const chats = Object.keys(files)
    .toSorted()
    .map(name => {
      const { records } = projects.loadChat(projects.resolveChatForFile(desk.path(name)))
      return [name, ...records.map(({ text }) => text)]
    })
  const listed = (await projects.listProjectsSummary()).map(async ({ id, name }) => [name, ...(await projects.listProjectFiles(id))])
  return { files, projects: await Promise.all(listed), chats }
}
