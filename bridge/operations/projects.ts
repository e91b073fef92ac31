// The home screen's operations on local projects.

import { PROJECT_CHANNELS as PROJECT, type ProjectRequests, type ProjectSummary, type TimelineEntry } from '../../main/projects/channels'
import type { PageLink } from '../../runtime/bridge'
import { asking, done, listOf } from './ask'

export type ProjectApi = ReturnType<typeof projectOperations>

export function projectOperations(link: PageLink) {
  const ask = asking<ProjectRequests>(link)
  return {
    listProjects: async () => listOf<ProjectSummary>(await ask(PROJECT.listProjects)),
    listFiles: async (projectId: string) =>
      listOf<unknown>(await ask(PROJECT.listFiles, { projectId })).filter(path => typeof path === 'string'),
    createProject: async (name: string) => (await ask(PROJECT.createProject, { name })) as ProjectSummary,
    renameProject: (id: string, name: string) => done(ask(PROJECT.renameProject, { id, name })),
    deleteProject: (id: string) => done(ask(PROJECT.deleteProject, { id })),
    moveFile: (filePath: string, projectId: string) => done(ask(PROJECT.moveFile, { filePath, projectId })),
    getTimeline: async (projectId: string, limit?: number) => listOf<TimelineEntry>(await ask(PROJECT.getTimeline, { projectId, limit })),
  }
}
