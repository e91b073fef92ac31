// Runs that draw something, taken out of the content of a header or footer.

import { cutOut } from '../../../office-graphics/xml'
import { childEntries, listElements, type ElementEntry } from '../../../office-graphics/markup'
import { DRAWING_HOSTS, isPagePicture } from '../../read/drawings/drawing-text'

/** What an element may hold beside a drawing and still count as empty without it. */
const PROPERTIES = ['w:pPr', 'w:rPr', 'w:sdtPr', 'w:sdtEndPr']

interface TakenRuns {
  /** What is left. */
  xml: string
  runs: string[]
}

export function takeWatermarks(xml: string): TakenRuns {
  if (!xml.includes('<v:textpath')) return { xml, runs: [] }
  // The shape's type has a text path too, but no text.
  return takeRuns(xml, ({ name, from, contentFrom }) => name === 'v:textpath' && /\sstring\s*=/.test(xml.slice(from, contentFrom)))
}

/** Pictures, shapes and embedded objects, watermarks among them. */
export function takeDrawings(xml: string): TakenRuns {
  return takeRuns(xml, ({ name }) => DRAWING_HOSTS.includes(name))
}

/** Pictures that stand on the page, which the text of a header does not tell of. */
export function pagePictureRuns(xml: string): string[] {
  return takeRuns(xml, ({ name, from, to }) => DRAWING_HOSTS.includes(name) && isPagePicture(xml.slice(from, to))).runs
}

/**
 * Takes the runs that hold such an element out of paragraphs and content controls, and whatever is empty without them. Text in
 * the same paragraph stays.
 */
function takeRuns(xml: string, isWanted: (entry: ElementEntry) => boolean): TakenRuns {
  const entries = listElements(xml, true)
  const runs = new Set<ElementEntry>()
  for (const entry of entries) {
    const run = isWanted(entry) && ancestorsOf(entries, entry).findLast(ancestor => ancestor.name === 'w:r')
    if (run) runs.add(run)
  }
  const removed = Array.from(runs, run => emptyWithout(entries, run))
  return {
    xml: cutOut(xml, removed),
    runs: Array.from(runs, ({ from, to }) => xml.slice(from, to)),
  }
}

/** The outermost element that would have nothing left but properties. */
function emptyWithout(entries: readonly ElementEntry[], run: ElementEntry): ElementEntry {
  let emptied = run
  for (const parent of ancestorsOf(entries, run)) {
    const others = childEntries(entries, parent).filter(child => child !== emptied && !PROPERTIES.includes(child.name))
    if (others.length > 0) break
    emptied = parent
  }
  return emptied
}

/** From the parent up. */
function ancestorsOf(entries: readonly ElementEntry[], entry: ElementEntry): ElementEntry[] {
  const ancestors: ElementEntry[] = []
  for (let parent = entries[entry.parent]; parent; parent = entries[parent.parent]) ancestors.push(parent)
  return ancestors
}
