// The home screen's operations on local projects.

import { PROJECTS } from '../../main/projects/channels'
import type { PageLink } from '../../runtime/bridge'
import { operationsOf } from '../../runtime/channel-table'
import { itemsOf } from './answers'

export type ProjectApi = ReturnType<typeof projectOperations>

export function projectOperations(link: PageLink) {
  const projects = operationsOf(link, PROJECTS)
  return {
    listProjects: async () => itemsOf(await projects.listProjects()),
    listFiles: async (projectId: string) => itemsOf(await projects.listFiles({ projectId })).filter(path => typeof path === 'string'),
    createProject: (name: string) => projects.createProject({ name }),
    renameProject: (id: string, name: string) => projects.renameProject({ id, name }),
    deleteProject: (id: string) => projects.deleteProject({ id }),
    moveFile: (filePath: string, projectId: string) => projects.moveFile({ filePath, projectId }),
  }
}
