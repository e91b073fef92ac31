import { firstTag, readAttr } from '../../../office-graphics/markup'
import type { PackageEditor } from '../../../office-graphics/package'

const TABLE_PART = /^xl\/tables\/[^/]+\.xml$/

/** The parts that hold the tables of all sheets. */
export function tablePaths(editor: PackageEditor): string[] {
  return [...editor.paths()].filter(path => TABLE_PART.test(path))
}

/** Undefined when no table has this name. */
export async function pathOfTable(editor: PackageEditor, tableName: string): Promise<string | undefined> {
  for (const path of tablePaths(editor)) {
    const tag = firstTag(await editor.readText(path), 'table')
    const name = readAttr(tag, 'displayName') ?? readAttr(tag, 'name')
    if (name?.toLowerCase() === tableName.toLowerCase()) return path
  }
  return undefined
}
