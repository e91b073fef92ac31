/*
 * Gives the workbook part its usual path by adding its text there, with its relationships and
 * content type, then drops the old part and points the package at the new one. A package that
 * already has that path, or leads to no existing workbook part, stays as it is.
 */
import { CONTENT_TYPES_PATH, relativeTarget, type PackageEditor } from '../../../office-graphics/package'
import { WORKBOOK_CONTENT_TYPE, WORKBOOK_PATH } from '../workbook-parts'

/** Some programs call the workbook's part "xl/workbook2.xml", or keep it beside the folder. It moves to where all others have it. */
export async function moveWorkbookPart(editor: PackageEditor): Promise<void> {
  const path = editor.has(WORKBOOK_PATH) ? undefined : await editor.relatedPart('', 'officeDocument')
  if (path === undefined || !editor.has(path)) return
  // Relative targets count from the folder of their owner, so each is resolved from the old path
  // and written anew from the new one. External targets stay as they are.
  const related = (await editor.relationshipsOf(path)).map(({ id, type, target, external }) => ({
    id,
    kind: type,
    target: external ? target : relativeTarget(WORKBOOK_PATH, editor.partAt(path, target)),
    isExternal: external,
  }))
  editor.add(WORKBOOK_PATH, await editor.readText(path))
  await editor.addRelationships(WORKBOOK_PATH, related)
  await editor.change(CONTENT_TYPES_PATH, types => types.replace(`"/${path}"`, `"/${WORKBOOK_PATH}"`))
  await editor.addContentTypes({ [WORKBOOK_PATH]: WORKBOOK_CONTENT_TYPE })
  await editor.removePartOf('', path)
  await editor.relate('', 'officeDocument', WORKBOOK_PATH)
}
