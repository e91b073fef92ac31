// The user's local projects, which are named groups of files, and the place of every file's chat. A chat belongs to its file: it
// follows the file through renames and from project to project.

import { createHash, randomBytes } from 'node:crypto'
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { KnownFiles } from '../files'
import type { ChatRef, LoadedChat, ProjectData, ProjectSummary } from './channels'
import { ChatFiles, type ChatMessage } from './chat-files'
import { ProjectError, isStoreId } from './errors'
import { DEFAULT_ID, StoredProjects, entryOf, type ProjectIndex } from './stored-projects'

const DEFAULT_NAME = 'Default Project'
const CHAT_LIMIT = 200
/** Before the ids of chats about documents without a file. */
const UNSAVED = 'unsaved-'
const DRAFT_DAYS = 60

export class ProjectStore {
  readonly #stored: StoredProjects
  readonly #chats = new ChatFiles(id => this.#stored.folderOf(id))
  /** Numbers of pages begin anew with every start. */
  readonly #run = randomBytes(4).toString('hex')
  /** Names of new documents, by their pages. */
  readonly #drafts = new Map<number, string>()
  #isStarted = false

  constructor(
    userDataFolder: string,
    private readonly files = new KnownFiles(),
  ) {
    this.#stored = new StoredProjects(join(userDataFolder, 'projects'))
  }

  // ---- Projects

  ensureDefaultProject(): ProjectData {
    const known = this.getProject(DEFAULT_ID)
    if (known) return known
    const now = nowIso()
    const project = { id: DEFAULT_ID, name: DEFAULT_NAME, createdAt: now, updatedAt: now, files: [] }
    const index = this.#readIndex()
    this.#stored.writeProject(project)
    if (!index.projects.some(({ id }) => id === DEFAULT_ID)) {
      this.#stored.writeIndex({ ...index, projects: [entryOf(project), ...index.projects] })
    }
    return project
  }

  /** A project whose own file is damaged is known from the index. */
  getProject(id: string): ProjectData | undefined {
    const project = this.#stored.readProject(id)
    if (project || !this.#stored.hasProject(id)) return project
    const { projects, fileMap } = this.#readIndex()
    const entry = projects.find(entry => entry.id === id)
    return entry && { ...entry, files: Object.keys(fileMap).filter(path => fileMap[path] === id) }
  }

  holdsFile(path: string): boolean {
    return valueOf(this.#readIndex().fileMap, path) !== undefined
  }

  listProjectsSummary(): Promise<ProjectSummary[]> {
    this.ensureDefaultProject()
    return Promise.all(
      this.#readIndex().projects.map(async entry => ({
        ...entry,
        fileCount: (await this.listProjectFiles(entry.id)).length,
        lastActiveAt: [entry.updatedAt, ...this.#chats.list(entry.id).map(chat => chat.updatedAt)].sort().at(-1)!,
        isDefault: entry.id === DEFAULT_ID,
      })),
    )
  }

  /** Those that exist now, in order of joining; the project remembers the others too. */
  async listProjectFiles(id: string): Promise<string[]> {
    const known = this.getProject(id)?.files ?? []
    const { fileMap } = this.#readIndex()
    const members = Object.keys(fileMap).filter(path => fileMap[path] === id)
    const inOrder = known.filter(path => valueOf(fileMap, path) === id)
    const paths = [...new Set([...inOrder, ...members])]
    const found = await this.files.examine(paths)
    return paths.filter((_, index) => found[index])
  }

  createProject(rawName: string): ProjectData {
    const name = rawName.trim()
    if (!name) throw new ProjectError('empty-name')
    const now = nowIso()
    const project = { id: `proj-${sha256(name + now).slice(0, 12)}`, name, createdAt: now, updatedAt: now, files: [] }
    const index = this.#readIndex()
    this.#stored.writeProject(project)
    this.#stored.writeIndex({ ...index, projects: [...index.projects, entryOf(project)] })
    return project
  }

  renameProject(id: string, rawName: string): void {
    if (id === DEFAULT_ID) throw new ProjectError('rename-default')
    const name = rawName.trim()
    if (!name) throw new ProjectError('empty-name')
    const project = this.getProject(id)
    if (!project) throw new ProjectError('missing', id)
    const changes = { name, updatedAt: nowIso() }
    this.#stored.writeProject({ ...project, ...changes })
    const index = this.#readIndex()
    this.#stored.writeIndex({ ...index, projects: index.projects.map(entry => (entry.id === id ? { ...entry, ...changes } : entry)) })
  }

  /** The project's folder goes to a trash of the store's own, chats included; its files go back to the default project. */
  deleteProject(id: string): void {
    if (id === DEFAULT_ID) throw new ProjectError('delete-default')
    if (!this.getProject(id)) throw new ProjectError('missing', id)
    const home = this.ensureDefaultProject()
    const index = this.#readIndex()
    const left = Object.keys(index.fileMap).filter(path => index.fileMap[path] === id)
    this.#stored.writeIndex({
      ...index,
      projects: index.projects.filter(entry => entry.id !== id),
      fileMap: { ...index.fileMap, ...Object.fromEntries(left.map(path => [path, DEFAULT_ID])) },
    })
    this.#setFiles(home, [...home.files, ...left])
    this.#stored.toTrash(this.#stored.folderOf(id), id)
  }

  // ---- Files

  /** A file that the store meets for the first time joins the default project. */
  resolveProjectForFile(path: string): string {
    const home = this.ensureDefaultProject()
    const index = this.#readIndex()
    const known = valueOf(index.fileMap, path)
    if (known) return known
    this.#stored.writeIndex({ ...index, fileMap: { ...index.fileMap, [path]: DEFAULT_ID } })
    this.#setFiles(home, [...home.files, path])
    return DEFAULT_ID
  }

  moveFileToProject(path: string, projectId: string): void {
    this.ensureDefaultProject()
    const index = this.#readIndex()
    const currentId = valueOf(index.fileMap, path) ?? DEFAULT_ID
    if (currentId === projectId && valueOf(index.fileMap, path)) return
    const target = this.getProject(projectId)
    if (!target) throw new ProjectError('missing-target', projectId)
    this.#stored.writeIndex({ ...index, fileMap: { ...index.fileMap, [path]: projectId } })
    const chatId = this.#chatIdForPath(index, path)
    if (chatId) this.#moveChat({ projectId: currentId, chatId }, { projectId, chatId })
    this.#setFiles(target, [...target.files, path])
    const current = currentId === projectId ? undefined : this.getProject(currentId)
    if (current)
      this.#setFiles(
        current,
        current.files.filter(file => file !== path),
      )
  }

  /** Should the program end before `fileRenamed`, the next start knows where the file has gone. */
  fileWillBeRenamed(oldPath: string, newPath: string): void {
    this.#stored.writeIndex({ ...this.#readIndex(), renaming: { from: oldPath, to: newPath } })
  }

  /** The file has a new path on disk; its project and its chat stay. */
  fileRenamed(oldPath: string, newPath: string): void {
    if (oldPath === newPath) return
    const { renaming: _, ...index } = this.#readIndex()
    const fileMap = { ...index.fileMap }
    const projectId = valueOf(fileMap, oldPath)
    if (projectId) {
      delete fileMap[oldPath]
      fileMap[newPath] = projectId
    }
    const chatIdByPath = { ...index.chatIdByPath }
    const chatId = this.#chatIdForPath(index, oldPath)
    const replaced = valueOf(chatIdByPath, newPath)
    delete chatIdByPath[oldPath]
    if (chatId) chatIdByPath[newPath] = chatId
    this.#stored.writeIndex({ ...index, fileMap, chatIdByPath })
    const project = projectId === undefined ? undefined : this.getProject(projectId)
    if (project)
      this.#setFiles(
        project,
        project.files.map(path => (path === oldPath ? newPath : path)),
      )
    // The chat of a file that stood here before must not come back with a later file of this name.
    if (replaced && replaced !== chatId) this.#retireChat(valueOf(index.fileMap, newPath) ?? DEFAULT_ID, replaced)
  }

  /** No file stood there: the project of an earlier one with this name, and what was said about it, are not the new one's. */
  fileCreated(path: string): void {
    const index = this.#readIndex()
    const projectId = valueOf(index.fileMap, path)
    const chatId = this.#chatIdForPath(index, path)
    if (projectId !== undefined) {
      const { [path]: _, ...fileMap } = index.fileMap
      const { [path]: __, ...chatIdByPath } = index.chatIdByPath ?? {}
      this.#stored.writeIndex({ ...index, fileMap, chatIdByPath })
    }
    if (chatId !== undefined) this.#retireChat(projectId ?? DEFAULT_ID, chatId)
  }

  // ---- Chats

  resolveChatForFile(path: string): ChatRef {
    const projectId = this.resolveProjectForFile(path)
    const index = this.#readIndex()
    const known = valueOf(index.chatIdByPath ?? {}, path)
    const chatId = known ?? this.#chatIdForPath(index, path) ?? randomBytes(8).toString('hex')
    if (!known) this.#stored.writeIndex({ ...index, chatIdByPath: { ...index.chatIdByPath, [path]: chatId } })
    const chat = { projectId, chatId }
    this.#fetchChat(index, chat)
    return chat
  }

  /** What was said about it is there again when it is restored after a crash. */
  documentBegun(pageId: number, draftName: string): void {
    if (this.#drafts.size === 0) this.#clearOldDrafts()
    this.#drafts.set(pageId, sha256(draftName).slice(0, 16))
  }

  /** The chat of the document that a page shows. One without a file has a chat too, which goes along with the first save. */
  chatOfPage(pageId: number, path: string | undefined): ChatRef {
    if (path !== undefined) return this.resolveChatForFile(path)
    return { projectId: this.ensureDefaultProject().id, chatId: `${UNSAVED}${this.#drafts.get(pageId) ?? `${this.#run}-${pageId}`}` }
  }

  /** What was said about the document stands in the chat of its new file too, after what that one holds already. */
  documentSaved(pageId: number, oldPath: string | undefined, path: string): void {
    const chat = this.chatOfPage(pageId, oldPath)
    if (this.#chats.load(chat, 1).records.length === 0) return
    if (oldPath === undefined) this.#moveChat(chat, this.resolveChatForFile(path))
    else this.#chats.copy(chat, this.resolveChatForFile(path))
  }

  /** What was said about this file is opened by its password alone; null: it has none any more. */
  documentProtected(path: string, password: string | null): void {
    this.#chats.protect(this.#chatAbout(path), password)
  }

  /** Told before the file gets this password: should the program end meanwhile, each of both opens what was said. */
  documentWillBeProtected(path: string, password: string | null): void {
    this.#chats.admit(this.#chatAbout(path), password)
  }

  documentGivenUp(pageId: number): void {
    this.clearChat(this.chatOfPage(pageId, undefined))
  }

  appendChatMessage(chat: ChatRef, message: ChatMessage): void {
    this.#chats.append(chat, message)
  }

  loadChat(chat: ChatRef, limit = CHAT_LIMIT): LoadedChat {
    return this.#chats.load(chat, limit)
  }

  clearChat(chat: ChatRef): void {
    try {
      this.#chats.clear(chat)
    } catch (error) {
      console.error('[project-store] clearChat failed:', error)
    }
  }

  /** A file joins no project before somebody asks about it. */
  #chatAbout(path: string): ChatRef {
    const chatId = this.#chatIdForPath(this.#readIndex(), path)
    return chatId === undefined || this.holdsFile(path) ? this.resolveChatForFile(path) : { projectId: DEFAULT_ID, chatId }
  }

  /**
   * The recorded id, else the one made from the path. That one is taken when the file it was made for has been renamed, since an id
   * stays with its file: nothing then.
   */
  #chatIdForPath({ chatIdByPath = {} }: ProjectIndex, path: string): string | undefined {
    const known = valueOf(chatIdByPath, path)
    const made = sha256(path).slice(0, 16)
    return known ?? (Object.values(chatIdByPath).includes(made) ? undefined : made)
  }

  /** The program may have ended when the file had moved to another project and its chat had not. */
  #fetchChat({ projects }: ProjectIndex, chat: ChatRef): void {
    if (this.#chats.isWritten(chat)) return
    const places = projects.map(({ id }) => ({ ...chat, projectId: id }))
    const left = places.find(place => this.#chats.isWritten(place))
    if (left) this.#moveChat(left, chat)
  }

  /** Clears what belongs to documents that were lost in a crash, and not wanted back. */
  #clearOldDrafts(): void {
    const oldest = new Date(Date.now() - DRAFT_DAYS * 86_400_000).toISOString()
    for (const { chatId, updatedAt } of this.#chats.list(DEFAULT_ID))
      if (chatId.startsWith(UNSAVED) && updatedAt < oldest) this.clearChat({ projectId: DEFAULT_ID, chatId })
  }

  #moveChat(from: ChatRef, to: ChatRef): void {
    if (![from.projectId, from.chatId, to.projectId, to.chatId].every(isStoreId)) throw new ProjectError('bad-id')
    try {
      this.#chats.moveOrMerge(from, to)
    } catch (error) {
      console.error('[project-store] a chat could not be moved:', error)
    }
  }

  #retireChat(projectId: string, chatId: string): void {
    const file = this.#chats.pathOf({ projectId, chatId })
    if (existsSync(file)) this.#stored.toTrash(file, chatId)
    this.#chats.clear({ projectId, chatId })
  }

  /** The index has said so already: what a project knows of itself serves when that is lost. */
  #setFiles(project: ProjectData, files: readonly string[]): void {
    try {
      this.#stored.writeProject({ ...project, files: [...new Set(files)], updatedAt: nowIso() })
    } catch (error) {
      console.error('[project-store] a project does not know its files:', error)
    }
  }

  /** The program may have ended while a file got another name. */
  #readIndex(): ProjectIndex {
    const index = this.#stored.readIndex()
    const { renaming, fileMap } = index
    const isFirst = !this.#isStarted
    this.#isStarted = true
    if (!isFirst || !renaming || existsSync(renaming.from) || !existsSync(renaming.to) || valueOf(fileMap, renaming.to)) return index
    this.fileRenamed(renaming.from, renaming.to)
    return this.#stored.readIndex()
  }
}

/** Paths are any text, "constructor" too. */
function valueOf(record: Record<string, string>, key: string): string | undefined {
  return Object.hasOwn(record, key) ? record[key] : undefined
}

function sha256(text: string): string {
  return createHash('sha256').update(text).digest('hex')
}

function nowIso(): string {
  return new Date().toISOString()
}
