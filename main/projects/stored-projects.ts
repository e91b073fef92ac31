// What is on disk of the local projects: an index of all, and a folder for each, in which it describes itself.

import { existsSync, mkdirSync, readdirSync, renameSync } from 'node:fs'
import { join } from 'node:path'
import { recordOf, textsOf } from '../../common'
import { readStateFile, writeStateFile } from '../files'
import type { ProjectData, ProjectEntry } from './channels'
import { ProjectError, isStoreId } from './errors'

export interface ProjectIndex {
  /** The default project first, the others in order of creation. */
  projects: ProjectEntry[]
  /** From a file's path to the id of its project. */
  fileMap: Record<string, string>
  /** From a file's path to the id of its chat. */
  chatIdByPath?: Record<string, string>
  /** A file that is just getting another name. */
  renaming?: { from: string; to: string }
}

/** The default project's files are those that no other one has. */
export const DEFAULT_ID = 'default'

export class StoredProjects {
  readonly #indexPath: string

  constructor(private readonly folder: string) {
    this.#indexPath = join(folder, 'index.json')
  }

  folderOf(projectId: string): string {
    if (!isStoreId(projectId)) throw new ProjectError('bad-id')
    return join(this.folder, projectId)
  }

  /** The project's file may be damaged. */
  hasProject(id: string): boolean {
    return existsSync(this.#projectPath(id))
  }

  readProject(id: string): ProjectData | undefined {
    const project = readStateFile(this.#projectPath(id))
    return isEntry(project) && project.id === id ? { ...project, files: textsOf((project as Partial<ProjectData>).files) } : undefined
  }

  writeProject(project: ProjectData): void {
    writeStateFile(this.#projectPath(project.id), project)
  }

  writeIndex(index: ProjectIndex): void {
    writeStateFile(this.#indexPath, index)
  }

  readIndex(): ProjectIndex {
    const { projects, fileMap, chatIdByPath, renaming } = recordOf(readStateFile(this.#indexPath))
    const { from, to } = recordOf(renaming)
    return {
      ...(Array.isArray(projects) && projects.every(isEntry) ? { projects, fileMap: idsOf(fileMap) } : this.#rebuildIndex()),
      chatIdByPath: idsOf(chatIdByPath),
      ...(typeof from === 'string' && typeof to === 'string' && { renaming: { from, to } }),
    }
  }

  toTrash(path: string, id: string): void {
    try {
      const trash = join(this.folder, '.trash')
      mkdirSync(trash, { recursive: true })
      renameSync(path, join(trash, `${id}-${Date.now()}`))
    } catch (error) {
      console.error('[project-store] could not move to the trash:', path, error)
    }
  }

  #projectPath(projectId: string): string {
    return join(this.folderOf(projectId), 'project.json')
  }

  /** For an index that is missing or damaged: every project also describes itself in its folder. */
  #rebuildIndex(): ProjectIndex {
    const ids = existsSync(this.folder) ? readdirSync(this.folder).filter(isStoreId) : []
    const projects = ids.map(id => this.readProject(id)).filter(project => project !== undefined)
    projects.sort((a, b) => Number(b.id === DEFAULT_ID) - Number(a.id === DEFAULT_ID) || (a.createdAt < b.createdAt ? -1 : 1))
    return {
      projects: projects.map(entryOf),
      fileMap: Object.fromEntries(projects.flatMap(({ id, files }) => files.map(path => [path, id]))),
    }
  }
}

/** Other programs may have been at the files: one wrong field must not cost the user all of his projects. */
function isEntry(value: unknown): value is ProjectEntry {
  const { id, name, createdAt, updatedAt } = recordOf(value)
  return isStoreId(id) && [name, createdAt, updatedAt].every(field => typeof field === 'string')
}

function idsOf(value: unknown): Record<string, string> {
  return Object.fromEntries(Object.entries(recordOf(value)).filter((entry): entry is [string, string] => isStoreId(entry[1])))
}

export function entryOf({ id, name, createdAt, updatedAt }: ProjectData): ProjectEntry {
  return { id, name, createdAt, updatedAt }
}
