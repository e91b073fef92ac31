import type { PackageEditor } from '../../../office-graphics/package'

const TABLE_PART = /^xl\/tables\/[^/]+\.xml$/

/** The parts that hold the tables of all sheets. */
export function tablePaths(editor: PackageEditor): string[] {
  return [...editor.paths()].filter(path => TABLE_PART.test(path))
}
