// The part that holds a worksheet's floating objects: made for the first of them, gone with the last.

import { element, readRoot } from '../../../office-graphics/markup'
import {
  A_NS,
  XDR_NS,
  XML_DECLARATION,
  relationshipIdOf,
  relationshipKind,
  resolveRelTarget,
  partPathForRels,
  type PackageEditor,
} from '../../../office-graphics/package'
import { editWorksheetChild } from '../../package'
import { DrawingError } from './errors'

const CONTENT_TYPE = 'application/vnd.openxmlformats-officedocument.drawing+xml'
const WORKSHEET = /^xl\/worksheets\/[^/]+\.xml$/

/** Answers the path of the sheet's drawing. */
export async function ensureSheetDrawing(editor: PackageEditor, worksheetPath: string): Promise<string> {
  const known = await editor.relatedPart(worksheetPath, 'drawing')
  if (known !== undefined) return known
  const path = editor.allocatePartPath('xl/drawings/drawing', '.xml')
  editor.add(path, `${XML_DECLARATION}\n${element('xdr:wsDr', { 'xmlns:xdr': XDR_NS, 'xmlns:a': A_NS })}`)
  await editor.addContentTypes({ [path]: CONTENT_TYPE })
  const id = await editor.relate(worksheetPath, 'drawing', path)
  await editor.change(worksheetPath, xml =>
    editWorksheetChild(xml, 'drawing', old => {
      if (old !== undefined) throw new DrawingError(`${worksheetPath} already has a drawing element but no drawing rel.`)
      return element('drawing', { 'r:id': id })
    }),
  )
  return path
}

/** A drawing that anything but one worksheet refers to stays, though it is empty. */
export async function removeEmptyDrawing(editor: PackageEditor, path: string): Promise<void> {
  const isEmpty = readRoot(await editor.readText(path))?.children.length === 0 && (await editor.relationshipsOf(path)).length === 0
  const [owner, ...others] = isEmpty ? await ownersOf(editor, path) : []
  if (!owner || others.length > 0 || owner.kind !== 'drawing' || !WORKSHEET.test(owner.path)) return
  // A worksheet too large to be changed keeps its empty drawing.
  if (!editor.canPatch(owner.path)) return
  await editor.change(owner.path, xml =>
    editWorksheetChild(xml, 'drawing', old => (old && relationshipIdOf(old) === owner.id ? undefined : old)),
  )
  await editor.removePartOf(owner.path, path)
}

/** Every relationship of the package that leads to the part. */
async function ownersOf(editor: PackageEditor, part: string): Promise<{ path: string; kind: string; id?: string }[]> {
  const owners: { path: string; kind: string; id?: string }[] = []
  for (const relsPath of editor.paths()) {
    if (!relsPath.endsWith('.rels')) continue
    const path = partPathForRels(relsPath)
    for (const { id, type, target, external } of await editor.relationshipsOf(path)) {
      if (!external && resolveRelTarget(path, target) === part) owners.push({ path, kind: relationshipKind(type), id })
    }
  }
  return owners
}
