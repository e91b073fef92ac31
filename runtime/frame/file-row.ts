// One line of a folder's list: what it is called, how large it is, and when it was changed.

import type { FolderEntry } from '../folder-listing'
import { drawing, element } from './elements'
import { ownTexts } from './language'

export interface FileRow extends FolderEntry {
  size?: number
  /** Milliseconds since 1970. */
  modified?: number
  /** The entry's size and date have been asked for. */
  isAsked?: boolean
}

export interface RowState {
  isActive: boolean
  isSelected: boolean
  /** The entry's place in the list, and how many there are. */
  index: number
  count: number
}

const UNITS = ['byte', 'kilobyte', 'megabyte', 'gigabyte', 'terabyte'] as const
const FOLDER = 'M1.8 4.2c0-.7.5-1.2 1.2-1.2h3.2l1.5 1.8H13c.7 0 1.2.5 1.2 1.2v6c0 .7-.5 1.2-1.2 1.2H3c-.7 0-1.2-.5-1.2-1.2z'
const FILE = 'M9.2 1.8H4.4c-.6 0-1 .4-1 1v10.4c0 .6.4 1 1 1h7.2c.6 0 1-.4 1-1V5.2zM9.2 1.8v3.4h3.4'

/** In the language of that moment. */
export function rowDrawer(): (row: FileRow, state: RowState) => HTMLElement {
  const texts = ownTexts()
  const showDate = new Intl.DateTimeFormat(texts.language, { dateStyle: 'medium', timeStyle: 'short' })
  const showSize = UNITS.map(unit => {
    // The short form of a byte is a word without a plural.
    const unitDisplay = unit === 'byte' ? 'long' : 'short'
    return new Intl.NumberFormat(texts.language, { style: 'unit', unit, unitDisplay, maximumSignificantDigits: 3 })
  })
  const sizeText = (size: number): string => {
    const step = size < 1000 ? 0 : Math.min(Math.floor(Math.log10(size) / 3), UNITS.length - 1)
    return showSize[step]!.format(size / 1000 ** step)
  }
  return ({ name, isFolder, size, modified }, { isActive, isSelected, index, count }) =>
    element(
      'div',
      {
        id: `file-${index}`,
        role: 'option',
        className: `file-row${isActive ? ' is-active' : ''}`,
        'aria-selected': String(isSelected),
        'aria-setsize': count,
        'aria-posinset': index + 1,
      },
      drawing(isFolder ? FOLDER : FILE, isFolder ? 'is-folder' : '', isFolder ? texts.folder : ''),
      element('span', { className: 'file-name', title: name }, element('bdi', {}, name)),
      element('span', { className: 'file-size' }, isFolder || size === undefined ? '' : sizeText(size)),
      element('span', { className: 'file-modified' }, modified === undefined ? '' : showDate.format(modified)),
    )
}
