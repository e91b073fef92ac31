// The date and the number of the last save, as the document's properties show them.

import { editFirst } from '../../../office-graphics/markup'

/** `savedAt` is an ISO 8601 time in UTC. Properties that the part lacks are not added. */
export function patchCoreProps(xml: string, savedAt: string): string {
  const stamp = savedAt.replace(/\.\d{3}Z$/, 'Z')
  const stamped = editFirst(xml, 'dcterms:modified', modified => modified.replace(/>[^]*<\//, `>${stamp}</`))
  return editFirst(stamped, 'cp:revision', revision => revision.replace(/>(\d+)</, (_, number: string) => `>${Number(number) + 1}<`))
}
