// Shapes that draw nothing. Editors leave them behind, and nobody should see a box where there is none.

import { childrenOf, collectNodes, findChild, type XNode } from '../../../office-graphics/xml'
import { hasTag, rawAttr, readAttr, startTags } from '../../../office-graphics/markup'
import { isOff, vmlStyleOf } from '../pictures/vml-style'
import { parseFragment } from '../text/parse-fragment'
import { isBlank, plainText } from '../text/visible-text'

const VML_SHAPES = ['v:shape', 'v:rect', 'v:roundrect', 'v:oval', 'v:line', 'v:polyline']

/** Shapes without fill, outline, effect, picture and text. */
export function isInvisibleEmptyShape(paragraphXml: string): boolean {
  if (!paragraphXml.includes('<wps:wsp') || paragraphXml.includes('<a:blip') || !isBlank(plainText(paragraphXml))) return false
  const shapes = collectNodes(parseFragment(paragraphXml), 'wps:wsp')
  return shapes.length > 0 && shapes.every(drawsNothing)
}

/** The same for older drawings (VML); one that only defines a type of shape draws nothing either. */
export function isInvisibleVmlPict(paragraphXml: string): boolean {
  if (hasTag(paragraphXml, 'v:imagedata') || hasTag(paragraphXml, 'w:txbxContent')) return false
  const shapes = VML_SHAPES.flatMap(name => startTags(paragraphXml, name))
  return (shapes.length > 0 || hasTag(paragraphXml, 'v:shapetype')) && shapes.every(isInvisibleVmlShape)
}

function drawsNothing(shape: XNode): boolean {
  const properties = findChild(shape, 'wps:spPr') ?? {}
  const line = findChild(properties, 'a:ln') ?? {}
  return (
    findChild(properties, 'a:noFill') !== undefined &&
    findChild(line, 'a:noFill') !== undefined &&
    childrenOf(findChild(properties, 'a:effectLst') ?? {}).length === 0
  )
}

function isInvisibleVmlShape(tag: string): boolean {
  if (vmlStyleOf(readAttr(tag, 'style')).get('visibility') === 'hidden') return true
  const fill = rawAttr(tag, 'fillcolor')?.trim().toLowerCase() ?? ''
  return isOff(rawAttr(tag, 'stroked')) && ['white', '#ffffff', '#fff'].includes(fill)
}
