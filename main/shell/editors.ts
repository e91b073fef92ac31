// The editors' hosts, each loaded when its first document opens.

import type { EditorModule } from '../../common'
import type { EditorHost, EditorShell } from './editor-host'

interface EditorEntry {
  /** Whether it can begin a document; menus and the home screen offer nothing else. */
  createsNew: boolean
  load(shell: EditorShell): Promise<EditorHost>
}

export type EditorEntries = Readonly<Record<EditorModule, EditorEntry>>

export class Editors {
  private readonly hosts = new Map<EditorModule, Promise<EditorHost>>()

  constructor(
    private readonly entries: EditorEntries,
    private readonly shell: EditorShell,
  ) {}

  /** In the order in which they are offered. */
  kindsForNew(): EditorModule[] {
    return (Object.keys(this.entries) as EditorModule[]).filter(kind => this.entries[kind].createsNew)
  }

  host(kind: EditorModule): Promise<EditorHost> {
    const known = this.hosts.get(kind)
    if (known) return known
    const loading = this.entries[kind].load(this.shell)
    this.hosts.set(kind, loading)
    // A failed attempt must not stand for all later ones.
    loading.catch(() => this.hosts.delete(kind))
    return loading
  }

  async stop(): Promise<void> {
    await Promise.allSettled([...this.hosts.values()].map(async host => (await host).stop?.()))
  }
}
