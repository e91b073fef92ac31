// Which project a tab works in. What its assistant sends, drafts or checks goes there, whatever the page claims.

import { projectUuid } from '../../../common/service-input'
import type { Page } from '../../../runtime/types'
import type { BegunFiles } from '../documents'
import { pathKey } from '../paths'
import type { CloudSaveEvent } from '../records/cloud-documents'

interface Binding {
  projectUuid: string
  /** Another user's tabs belong to no project of this one. */
  owner: string | null
  savedPath?: string
  /** Its user has been told of its first file. */
  isTold?: boolean
}

export class TabProjects {
  readonly #bindings = new WeakMap<Page, Binding>()
  /** The names of documents that have no file yet. */
  readonly #drafts = new WeakMap<Page, string>()

  constructor(
    private readonly boundOwner: () => string | null,
    /** The project from which a document was opened: it belongs there in any tab. */
    private readonly projectOfCachedFile: (path: string) => string | null,
    /** Nothing while nobody is signed in. */
    private readonly begun: () => BegunFiles | undefined,
  ) {}

  /** For a new document that is begun in a project. */
  bindTabToProject(page: Page, project: string): void {
    const uuid = projectUuid(project)
    if (!uuid) return
    this.#bindings.set(page, { projectUuid: uuid, owner: this.boundOwner() })
    const draft = this.#drafts.get(page)
    if (draft) this.begun()?.add(draft, uuid)
  }

  /** The name stays the same when unsaved work is restored. */
  documentBegun(page: Page, draftName: string): void {
    this.#drafts.set(page, draftName)
  }

  #bindingOf(page: Page): Binding | undefined {
    const draft = this.#drafts.get(page)
    const restored = draft && !this.#bindings.has(page) ? this.begun()?.projectOf(draft) : null
    if (restored) this.#bindings.set(page, { projectUuid: restored, owner: this.boundOwner() })
    return this.#bindings.get(page)
  }

  /**
   * What the user is to be asked about a document that was begun in a project: it is not there yet, though he expects it. Saved as another
   * file before he has answered, it is that one which is meant.
   */
  tabSavedFile(page: Page, path: string): Pick<CloudSaveEvent, 'formerPath'> | undefined {
    const binding = this.#bindingOf(page)
    if (!binding) return undefined
    const formerPath = binding.savedPath
    binding.savedPath = path
    if (binding.owner !== this.boundOwner() || this.projectOfCachedFile(path) !== null) return undefined
    if (binding.isTold && (formerPath === path || this.projectOfUnsent(path) !== null)) return undefined
    // The service may have the former file by now: then this is another one.
    if (formerPath !== undefined && this.projectOfUnsent(formerPath) !== null) {
      return this.fileRenamed(formerPath, path) ? { formerPath } : undefined
    }
    binding.isTold = true
    const draft = this.#drafts.get(page)
    if (draft) this.begun()?.forget(draft)
    this.begun()?.add(path, binding.projectUuid)
    return {}
  }

  /** Also when its tab is closed. */
  projectOfUnsent(path: string): string | null {
    return this.begun()?.projectOf(path) ?? null
  }

  /** True when the user is being asked about the file. */
  fileRenamed(oldPath: string, newPath: string): boolean {
    return this.begun()?.rename(oldPath, newPath) ?? false
  }

  /** The service has it now. */
  forgetUnsent(path: string): void {
    this.begun()?.forget(path)
  }

  /** A tab that opens another file than the one that it saved leaves the project. */
  tabOpenedFile(page: Page, path: string): void {
    const { savedPath } = this.#bindings.get(page) ?? {}
    if (savedPath !== undefined && pathKey(savedPath) === pathKey(path)) return
    this.#bindings.delete(page)
    this.#drafts.delete(page)
  }

  projectForTab(page: Page, path: string | null): string | null {
    const binding = this.#bindingOf(page)
    const bound = binding && binding.owner === this.boundOwner() ? binding.projectUuid : null
    return (path === null ? null : (this.projectOfCachedFile(path) ?? this.projectOfUnsent(path))) ?? bound
  }

  /** A page can file a document that its assistant makes into the project of its own tab, and into no other. */
  aiDocumentProject<Project extends { uuid: string }>(page: Page, path: string | null, claimed: Project | undefined): Project | undefined {
    const uuid = this.projectForTab(page, path)
    return claimed && uuid !== null && projectUuid(claimed.uuid) === uuid ? { ...claimed, uuid } : undefined
  }
}
