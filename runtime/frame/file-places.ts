// Folders to begin with, beside the list of a file dialog.

import type { Place } from '../folder-listing'
import { drawing, element } from './elements'
import { ownTexts } from './language'
import { button } from './modal'

/**
 * `show` and `mark` can be called in either order, as the places and the first folder are fetched
 * independently.
 */
export interface FilePlaces {
  readonly element: HTMLElement
  show(places: readonly Place[]): void
  /** The folder that is listed. */
  mark(folder: string): void
}

const SIGNS: Record<Place['kind'], string> = {
  home: 'M2.2 7.4L8 2.5l5.8 4.9M3.8 6.2v7h8.4v-7M6.6 13.2V9.4h2.8v3.8',
  documents: 'M9.2 1.8H4.4c-.6 0-1 .4-1 1v10.4c0 .6.4 1 1 1h7.2c.6 0 1-.4 1-1V5.2zM9.2 1.8v3.4h3.4M5.8 8.4h4.4M5.8 10.9h4.4',
  downloads: 'M8 2.2v7.6M4.8 6.8L8 10l3.2-3.2M2.6 11v1.6c0 .6.4 1 1 1h8.8c.6 0 1-.4 1-1V11',
  computer: 'M2.8 2.8h10.4c.5 0 1 .4 1 1v6c0 .5-.5 1-1 1H2.8c-.6 0-1-.5-1-1v-6c0-.6.4-1 1-1zM8 10.8v2.7M5.2 13.5h5.6',
  volume: 'M3.6 3.2h8.8l1.8 6v2.6c0 .6-.4 1-1 1H2.8c-.6 0-1-.4-1-1V9.2zM1.8 9.2h12.4M11.4 11v.1',
}

export function createFilePlaces(open: (folder: string) => void): FilePlaces {
  const texts = ownTexts()
  const list = element('nav', { className: 'file-places', 'aria-label': texts.places })
  // Kept apart from the buttons, so that a folder marked before there are any is not forgotten.
  let here = ''
  const mark = (folder: string): void => {
    here = folder
    // Only an exactly equal path is marked: inside a subfolder of a place, none is. `null` removes
    // the attribute from the one marked before.
    for (const place of list.children) place.ariaCurrent = (place as HTMLElement).dataset.path === here ? 'true' : null
  }
  return {
    element: list,
    show(places) {
      list.replaceChildren(
        ...places.map(({ kind, name, path }) => {
          // Only a volume goes by the name that came with it. The others are called by their kind
          // in the user's language.
          const place = button(kind === 'volume' ? name : texts[kind], 'quiet', () => open(path))
          place.prepend(drawing(SIGNS[kind]))
          place.dataset.path = path
          place.title = path
          return place
        }),
      )
      // The new buttons carry no mark yet.
      mark(here)
    },
    mark,
  }
}
