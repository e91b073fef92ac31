// Slides that are read when somebody first looks into them: to show the first of two hundred, the others need not be understood.

import type { Slide } from '../model'

type LateField = 'elements' | 'background' | 'decorations'
export type SlideContent = Pick<Slide, LateField>

const LATE_FIELDS: readonly LateField[] = ['elements', 'background', 'decorations']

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
  return slide as Slide
}

/** A slide that nobody looked into cannot have been edited. */
export function wasRead(slide: Slide): boolean {
  return Object.getOwnPropertyDescriptor(slide, 'elements')?.get === undefined
}
