// Slides that are read when somebody first looks into them: to show the first of two hundred, the others need not be understood.

import type { Slide } from '../model'

type LateField = 'elements' | 'background' | 'decorations'
export type SlideContent = Pick<Slide, LateField>

const LATE_FIELDS: readonly LateField[] = ['elements', 'background', 'decorations']

const readers = new WeakMap<Slide, () => SlideContent>()

/** The late fields stand on the slide itself, so that copies made of it have them too. */
export function lateSlide(frame: Omit<Slide, LateField>, read: () => SlideContent): Slide {
  const slide = { ...frame }
  const settle = (): void => {
    const content = read()
    for (const field of LATE_FIELDS) {
      Object.defineProperty(slide, field, { value: content[field], writable: true, enumerable: true, configurable: true })
    }
  }
  for (const field of LATE_FIELDS) {
    Object.defineProperty(slide, field, {
      enumerable: true,
      configurable: true,
      get() {
        settle()
        return (slide as Slide)[field]
      },
      set(value: Slide[LateField]) {
        settle()
        Object.assign(slide, { [field]: value })
      },
    })
  }
  readers.set(slide as Slide, read)
  return slide as Slide
}

/** A copy that no edit of the slide reaches. One that nobody looked into stays so. */
export function cloneSlide(slide: Slide): Slide {
  const read = wasRead(slide) ? undefined : readers.get(slide)
  if (!read) return cloneRecord(slide)
  const known = Object.keys(slide).filter(name => !LATE_FIELDS.includes(name as LateField)) as (keyof Slide)[]
  return lateSlide(Object.fromEntries(known.map(name => [name, slide[name]])) as unknown as Omit<Slide, LateField>, read)
}

/** A slide that nobody looked into cannot have been edited. */
export function wasRead(slide: Slide): boolean {
  return Object.getOwnPropertyDescriptor(slide, 'elements')?.get === undefined
}

function cloneRecord<Value>(value: Value): Value {
  if (typeof value !== 'object' || value === null) return value
  if (Array.isArray(value)) return value.map(cloneRecord) as Value
  const copy = {} as Value
  // What text was read from is most of a slide, and is never changed.
  for (const name in value) copy[name] = name === 'source' ? value[name] : cloneRecord(value[name])
  return copy
}
