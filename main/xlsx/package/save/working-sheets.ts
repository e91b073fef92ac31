// The worksheets that a save changes, each loaded once, changed here by every step, and written once.

import type { PackageEditor } from '../../../office-graphics/package'
import { withExplicitPositions } from '../cells/positions'
import { resolveWorksheetPath } from '../sheets/sheet-elements'
import type { AddedSheet } from '../sheets/sheet-plan'

interface WorkingSheet {
  path: string
  xml: string
  isChanged: boolean
}

export class WorkingSheets {
  readonly #editor: PackageEditor
  readonly #added: ReadonlyMap<string, AddedSheet>
  readonly #sheets = new Map<string, WorkingSheet>()

  constructor(editor: PackageEditor, added: readonly AddedSheet[]) {
    this.#editor = editor
    this.#added = new Map(added.map(sheet => [sheet.sheetName, sheet]))
  }

  async load(names: Iterable<string>): Promise<void> {
    for (const name of new Set(names)) {
      const path = await this.pathOf(name)
      const stored = await this.#editor.readText(path)
      this.#sheets.set(name, { path, xml: withExplicitPositions(stored), isChanged: false })
    }
  }

  /** Also for sheets that are not loaded. */
  async pathOf(name: string): Promise<string> {
    return this.#added.get(name)?.path ?? (await resolveWorksheetPath(this.#editor, name))
  }

  /** What a copied sheet has in the place of a part of its original. */
  partOf(copyName: string | undefined, path: string): string {
    return (copyName !== undefined && this.#added.get(copyName)?.copies?.get(path)) || path
  }

  names(): string[] {
    return [...this.#sheets.keys()]
  }

  paths(): Set<string> {
    return new Set(Array.from(this.#sheets.values(), ({ path }) => path))
  }

  /** Changes nothing for a sheet that is not loaded. Answers the new text. */
  change(name: string, change: (xml: string) => string): string | undefined {
    const sheet = this.#sheets.get(name)
    if (!sheet) return undefined
    const xml = change(sheet.xml)
    sheet.isChanged ||= xml !== sheet.xml
    sheet.xml = xml
    return xml
  }

  /** From here on the worksheets are read from the editor again. */
  write(): void {
    for (const { path, xml, isChanged } of this.#sheets.values()) if (isChanged) this.#editor.write(path, xml)
    this.#sheets.clear()
  }
}
