// The editors' hosts, each loaded when its first document opens.

import type { EditorModule } from '../../common'
import type { EditorHost, EditorShell } from './editor-host'

/** What loads the hosts. */
export type EditorEntries = Readonly<Record<EditorModule, (shell: EditorShell) => Promise<EditorHost>>>

export class Editors {
  readonly #hosts = new Map<EditorModule, Promise<EditorHost>>()

  constructor(
    private readonly entries: EditorEntries,
    private readonly shell: EditorShell,
  ) {}

  host(kind: EditorModule): Promise<EditorHost> {
    const known = this.#hosts.get(kind)
    if (known) return known
    const loading = this.entries[kind](this.shell)
    this.#hosts.set(kind, loading)
    // A failed attempt must not stand for all later ones.
    loading.catch(() => this.#hosts.delete(kind))
    return loading
  }

  async stop(): Promise<void> {
    await Promise.allSettled([...this.#hosts.values()].map(async host => (await host).stop?.()))
  }
}
