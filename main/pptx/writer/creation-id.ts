// Creation ids, which an element keeps for life.

import { newGuid } from './guid'

const CREATION_ID_URI = '{FF2B5EF4-FFF2-40B4-BE49-F238E27FC236}'
const A16_NS = 'http://schemas.microsoft.com/office/drawing/2014/main'

/** The extension with a new id, for a list that is there. */
export function creationIdExtXml(): string {
  return `<a:ext uri="${CREATION_ID_URI}"><a16:creationId xmlns:a16="${A16_NS}" id="${newGuid()}"/></a:ext>`
}

/** The same with a list around it. Every element made here gets one inside its `p:cNvPr`. */
export function creationIdXml(): string {
  return `<a:extLst>${creationIdExtXml()}</a:extLst>`
}
