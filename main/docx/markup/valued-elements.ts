// Elements that say all they say in one attribute, `w:val`.

import { element } from '../../office-graphics/markup'
import type { CharacterFormat } from '../model'

export function valued(name: string, value: string | number): string {
  return element(name, { 'w:val': value })
}

/** Latin and complex-script text have sizes of their own. Nothing for no size, or 0. */
export function sizeXml(halfPoints: number | undefined): string {
  return halfPoints ? valued('w:sz', halfPoints) + valued('w:szCs', halfPoints) : ''
}

/** The formats that new notes and styles have, in the order of the schema. */
export function plainFormatXml({ bold, italic, strike, color, sizeHalfPoints, underline }: CharacterFormat): string {
  return [
    bold && '<w:b/>',
    italic && '<w:i/>',
    strike && '<w:strike/>',
    color && valued('w:color', color),
    sizeXml(sizeHalfPoints),
    underline && valued('w:u', 'single'),
  ]
    .filter(Boolean)
    .join('')
}
