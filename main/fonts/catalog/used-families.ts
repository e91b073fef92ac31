// The font families that the texts of a presentation name.

import { listOf, recordOf, textOf, type JsonRecord } from '../../../common'

/** Reads what it needs of the presentation and nothing else, so that it serves whatever else a presentation has. */
export function familiesOf(presentation: unknown): Set<string> {
  const families = new Set<string>()
  const addText = (text: unknown): void => {
    for (const { runs } of listOf(recordOf(text).paragraphs)) {
      for (const { fontFamily } of listOf(runs)) if (textOf(fontFamily) !== '') families.add(textOf(fontFamily))
    }
  }
  const elements: JsonRecord[] = listOf(recordOf(recordOf(presentation).deck).slides).flatMap(({ elements: own }) => listOf(own))
  // Groups add their children to the end of the list.
  for (const { children, text, rows } of elements) {
    for (const child of listOf(children)) elements.push(child)
    addText(text)
    for (const row of Array.isArray(rows) ? rows : []) for (const cell of listOf(row)) addText(cell.text)
  }
  return families
}
