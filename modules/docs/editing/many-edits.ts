// Edits in thousands of places as one step. In the whole document each of them would copy the list of all blocks, and whoever follows a
// place would go through the map of every edit. So each is made in a small document of the blocks around it.

import { Fragment, type Node } from 'prosemirror-model'
import type { Transaction } from 'prosemirror-state'
import { ReplaceAroundStep, Step, StepMap, StepResult, Transform, type Mappable } from 'prosemirror-transform'

/** Whole blocks of the document, and what happens in them. Places of these steps count from `at`. */
interface Part {
  at: number
  size: number
  steps: readonly Step[]
}

interface Place {
  from: number
  to: number
}

/** A step's map tells no more than 65,536 places apart. */
const MOST_IN_STEP = 10_000

/** `edit` is called from the last place to the first, and may change whatever lies in the blocks of its place. */
export function editMany<Found extends Place>(
  tr: Transaction,
  places: readonly Found[],
  edit: (part: Transform, place: Found, start: number) => void,
): void {
  const all = stretchesOf(tr.doc, places)
  for (let end = all.length; end > 0; end -= MOST_IN_STEP) {
    const stretches = all.slice(Math.max(0, end - MOST_IN_STEP), end)
    const made = cutOut(tr.doc, stretches).map(doc => new Transform(doc))
    made.forEach((part, index) => {
      const { at, places: own } = stretches[index]!
      for (const place of own.toReversed()) edit(part, place, at)
    })
    if (made.some(part => part.docChanged)) tr.step(ManyEdits.of(tr.doc, stretches, made))
  }
}

export class ManyEdits extends Step {
  readonly #parts: readonly Part[]
  #made: { of: Node; parts: readonly Transform[] } | undefined
  #map: StepMap | undefined

  constructor(parts: readonly Part[]) {
    super()
    this.#parts = parts
  }

  /** Joins edits that are made already. */
  static of(doc: Node, stretches: readonly Omit<Part, 'steps'>[], made: readonly Transform[]): ManyEdits {
    const step = new ManyEdits(stretches.map(({ at, size }, index) => ({ at, size, steps: made[index]!.steps })))
    step.#made = { of: doc, parts: made }
    return step
  }

  /** The small documents with their edits, in the order of the text. */
  madeIn(doc: Node): readonly Transform[] {
    if (this.#made?.of !== doc) {
      const parts = cutOut(doc, this.#parts).map((part, index) => {
        const edits = new Transform(part)
        // As undo does with single steps, it passes over one that has lost its place.
        for (const step of this.#parts[index]!.steps) edits.maybeStep(step)
        return edits
      })
      this.#made = { of: doc, parts }
    }
    return this.#made.parts
  }

  /** The same places edited in another way. */
  remade(doc: Node, remake: (part: Transform) => Transform): ManyEdits {
    return ManyEdits.of(doc, this.#parts, this.madeIn(doc).map(remake))
  }

  apply(doc: Node): StepResult {
    const blocks: (readonly Node[])[] = []
    let [index, at] = [0, 0]
    this.madeIn(doc).forEach(({ before, doc: now }, place) => {
      const first = index
      while (at < this.#parts[place]!.at) at += doc.child(index++).nodeSize
      blocks.push(doc.children.slice(first, index), now.children)
      at += before.content.size
      index += before.childCount
    })
    return StepResult.ok(doc.copy(Fragment.fromArray([...blocks, doc.children.slice(index)].flat())))
  }

  /** Like the steps that it takes the place of, but those that only change how blocks look leave all places alone. */
  override getMap(): StepMap {
    return (this.#map ??= new StepMap(
      this.#parts.flatMap(({ at, steps }, index) => {
        const ranges: number[] = []
        composed((this.#made?.parts[index]!.steps ?? steps).map(textMap)).forEach((from, to, newFrom, newTo) =>
          ranges.push(at + from, to - from, newTo - newFrom),
        )
        return ranges
      }),
    ))
  }

  invert(doc: Node): ManyEdits {
    let moved = 0
    const parts = this.madeIn(doc).map((part, index): Part => {
      const { at, size } = this.#parts[index]!
      const now = { at: at + moved, size: part.doc.content.size }
      moved += now.size - size
      return { ...now, steps: part.steps.map((step, made) => step.invert(part.docs[made]!)).toReversed() }
    })
    return new ManyEdits(parts)
  }

  /** What has another length now was written anew meanwhile, and stays. */
  map(mapping: Mappable): ManyEdits | null {
    const parts = this.#parts.flatMap(({ at, size, steps }) => {
      const now = mapping.map(at, 1)
      return mapping.map(at + size, -1) - now === size ? { at: now, size, steps } : []
    })
    return parts.length > 0 ? new ManyEdits(parts) : null
  }

  toJSON(): never {
    throw new Error('edits are never stored')
  }
}

/** With the documents that they are made in. */
export function singleEdits({ steps, docs }: Transform): { step: Step; doc: Node }[] {
  return steps.flatMap((step, index) =>
    step instanceof ManyEdits ? step.madeIn(docs[index]!).flatMap(singleEdits) : { step, doc: docs[index]! },
  )
}

/** Where the text goes. Another look of a block replaces its ends by equal ones, which are still the same places. */
export function textMap(step: Step): StepMap {
  const map = step.getMap()
  let movesText = !(step instanceof ReplaceAroundStep)
  map.forEach((from, to, newFrom, newTo) => (movesText ||= to - from !== newTo - newFrom))
  return movesText ? map : StepMap.empty
}

/** By halves: in a long paragraph there may be thousands. */
function composed(maps: readonly StepMap[]): StepMap {
  if (maps.length < 2) return maps[0] ?? StepMap.empty
  const middle = maps.length >> 1
  return composed(maps.slice(0, middle)).compose(composed(maps.slice(middle)))
}

/** The blocks around places, which are in the order of the text. */
function stretchesOf<Found extends Place>(doc: Node, places: readonly Found[]): { at: number; size: number; places: Found[] }[] {
  const stretches: { at: number; size: number; places: Found[] }[] = []
  let [index, at] = [0, 0]
  for (const place of places) {
    let last = stretches.at(-1)
    if (!last || place.from >= at) {
      while (at + doc.child(index).nodeSize <= place.from) at += doc.child(index++).nodeSize
      last = { at, size: 0, places: [] }
      stretches.push(last)
    }
    last.places.push(place)
    while (at < place.to) at += doc.child(index++).nodeSize
    last.size = at - last.at
  }
  return stretches
}

function cutOut(doc: Node, stretches: readonly Omit<Part, 'steps'>[]): Node[] {
  let [index, offset] = [0, 0]
  return stretches.map(({ at, size }) => {
    while (offset < at) offset += doc.child(index++).nodeSize
    const first = index
    while (offset < at + size) offset += doc.child(index++).nodeSize
    return doc.copy(Fragment.fromArray(doc.children.slice(first, index)))
  })
}
