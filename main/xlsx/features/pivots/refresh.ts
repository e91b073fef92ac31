// Caches that are to be filled again by the program that opens the workbook next.

import { editFirst, setAttrs, hasTag } from '../../../office-graphics/markup'
import { PivotParseError } from './read-definition'

export function setPivotRefreshOnLoad(cacheXml: string): string {
  if (!hasTag(cacheXml, 'pivotCacheDefinition')) throw new PivotParseError('pivotCacheDefinition part has no root element.')
  return editFirst(cacheXml, 'pivotCacheDefinition', root => setAttrs(root, { refreshOnLoad: 1 }))
}
