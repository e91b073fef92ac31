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

/**
 * A copy that no edit of the slide reaches, as cheap as edits are frequent: what an element holds, such as its text, is replaced
 * and never changed, so it is shared. A slide that nobody looked into stays so.
 */
export function cloneSlide(slide: Slide): Slide {
  const read = wasRead(slide) ? undefined : readers.get(slide)
  if (!read) return { ...slide, elements: slide.elements.map(element => ({ ...element })) }
  const known = Object.keys(slide).filter(name => !LATE_FIELDS.includes(name as LateField)) as (keyof Slide)[]
  return lateSlide(Object.fromEntries(known.map(name => [name, slide[name]])) as unknown as Omit<Slide, LateField>, read)
}

/** Makes a record say what another one does, for whoever holds on to it. */
export function overwriteSlide(slide: Slide, copy: Slide): void {
  delete slide.structureDirty
  Object.assign(slide, copy)
}

/** A slide that nobody looked into cannot have been edited. */
export function wasRead(slide: Slide): boolean {
  return Object.getOwnPropertyDescriptor(slide, 'elements')?.get === undefined
}
