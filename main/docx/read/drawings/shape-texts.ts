// Texts of shapes that are shown but cannot be edited, with the first size and colour that their runs name.

import { attrsOf, findChild, findChildren, integerOf, textOf, type XNode } from '../../../office-graphics/xml'
import type { DiagramShape, ThemeColors } from '../../model'
import { isBlank } from '../text/visible-text'
import { colorNodeHex } from './drawing-colors'

/** Nothing at all for a shape without text. The shape's style colours text that has no colour of its own. */
export function shapeTexts(
  body: XNode | undefined,
  style: XNode | undefined,
  themeColors: ThemeColors | undefined,
): Pick<DiagramShape, 'texts' | 'fontSizePt' | 'textColorHex'> {
  const paragraphs = findChildren(body ?? {}, 'a:p').map(paragraph => findChildren(paragraph, 'a:r'))
  const texts = paragraphs.map(runs => runs.map(run => textOf(findChild(run, 'a:t') ?? {})).join('')).filter(text => !isBlank(text))
  if (texts.length === 0) return {}
  let textColorHex = colorNodeHex(findChild(style ?? {}, 'a:fontRef'), themeColors)
  for (const run of paragraphs.flat()) {
    const properties = findChild(run, 'a:rPr') ?? {}
    textColorHex = colorNodeHex(findChild(properties, 'a:solidFill'), themeColors) ?? textColorHex
    // Hundredths of a point. The run that names a size is taken for the whole text.
    const size = Math.round((integerOf(attrsOf(properties)['sz']) ?? 0) / 100)
    if (size > 0) return { texts, fontSizePt: size, textColorHex }
  }
  return { texts, textColorHex }
}
