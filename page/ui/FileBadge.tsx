// The pictures of the kinds of documents: white marks on coloured tiles, the same in lists, cards and tabs.

import type { ReactNode } from 'react'
import type { EditorModule } from '../../common'
import './file-badge.css'

/**
 * Extensions are looked up as they come, without a dot and in lower case: "DOCX" would miss its
 * entry and get the letter tile.
 */
const KIND_BY_EXTENSION: Record<string, EditorModule> = {
  docx: 'docs',
  xlsx: 'sheets',
  xlsm: 'sheets',
  pptx: 'slides',
  pdf: 'pdf',
  md: 'markdown',
  markdown: 'markdown',
}

/**
 * `PICTURES` needs an entry for each of these, so a module added to `EditorModule` does not pass
 * the type check until it has a colour and a mark.
 */
type Picture = EditorModule | 'image' | 'richText' | 'text' | 'other'

/** On tiles of 20 by 20. */
const PICTURES: Record<Picture, { colour: string; mark: ReactNode }> = {
  docs: { colour: '#3276cd', mark: <path d="M5.5 6h9M5.5 9h9M5.5 12h9M5.5 15h5" /> },
  sheets: { colour: '#3f9460', mark: <path d="M5 5.5h10v9H5zM5 8.5h10M5 11.5h10M9 8.5v6" /> },
  slides: { colour: '#d0661a', mark: <path d="M4.5 5.5h11v7.5h-11zM10 13v2.5M7.5 15.5h5M7.5 10.5v-1M10 10.5v-3M12.5 10.5v-2" /> },
  pdf: { colour: '#d43c3c', mark: <path d="M6 4.5h5.5L14.5 7.5v8H6zM11.5 4.5v3h3M8.2 12.8h4M8.2 10.3h4" /> },
  markdown: { colour: '#7a57d1', mark: <path d="M4 13V7l2.8 3.2L9.6 7v6M14 7v6M11.8 10.8 14 13l2.2-2.2" /> },
  image: { colour: '#27858a', mark: <path d="M4.5 5.5h11v9h-11zM4.5 12.5l3-3 3 3 1.5-1.5 3.5 3M12 8.2h.1" /> },
  richText: { colour: '#5873a5', mark: <path d="M4.5 12.5 7.2 6l2.7 6.5M5.4 10.5h3.6M12 6.5h3.5M12 9.5h3.5M5 15h10.5" /> },
  text: { colour: '#5c6b7a', mark: <path d="M5.5 6h9M5.5 9h9M5.5 12h5" /> },
  other: { colour: '#7a8591', mark: <path d="M6 4.5h5.5L14.5 7.5v8H6zM11.5 4.5v3h3" /> },
}

/** What the legal service keeps, which is more than the program edits. */
const SERVICE_PICTURES: readonly [Picture, string][] = [
  ['docs', 'doc docx odt'],
  ['sheets', 'xls xlsx xlsm xlsb ods csv tsv'],
  ['slides', 'ppt pptx odp'],
  ['pdf', 'pdf'],
  ['richText', 'rtf'],
  ['markdown', 'md markdown'],
  ['text', 'txt html htm xml json'],
  ['image', 'jpg jpeg png webp bmp tiff tif heic heif svg'],
]
/**
 * Turns the rows round for lookup: "doc docx odt" becomes three entries that all lead to "docs".
 * The extensions must be parted by exactly one space, and one listed twice would take the later
 * picture.
 */
const PICTURE_BY_EXTENSION = new Map(SERVICE_PICTURES.flatMap(([picture, exts]) => exts.split(' ').map(ext => [ext, picture] as const)))

/** Any other extension, and none, gets a grey tile with its first letter. */
export function FileBadge({ ext, sizePx }: { ext: string; sizePx: number }) {
  // `hasOwn` because a file may end in anything: a plain lookup of "constructor" would find what
  // every object inherits and take it for a kind.
  const kind = Object.hasOwn(KIND_BY_EXTENSION, ext) ? KIND_BY_EXTENSION[ext] : undefined
  if (kind) return <KindIcon kind={kind} sizePx={sizePx} />
  // "zip" at 20 pixels gives a Z of 11 pixels, and an empty extension a question mark.
  return (
    <span className="ui-file-badge ui-file-letter" style={{ width: sizePx, height: sizePx, fontSize: sizePx * 0.55 }} aria-hidden>
      {ext.charAt(0).toUpperCase() || '?'}
    </span>
  )
}

/** The badge of a document that the legal service keeps. */
export function ServiceFileBadge({ ext, sizePx }: { ext: string; sizePx: number }) {
  // Knows more extensions than `FileBadge` does: "csv" gets the picture of sheets here, and the
  // letter C there. What is not listed gets the blank sheet of "other".
  return <KindIcon kind={PICTURE_BY_EXTENSION.get(ext) ?? 'other'} sizePx={sizePx} />
}

/**
 * The marks are drawn for a square of 20 units, and the `viewBox` scales them to any size, strokes
 * included. The picture is hidden from screen readers, so the kind must be told in text beside it
 * where it matters.
 */
export function KindIcon({ kind, sizePx }: { kind: Picture; sizePx: number }) {
  const { colour, mark } = PICTURES[kind]
  return (
    <svg className="ui-file-badge" width={sizePx} height={sizePx} viewBox="0 0 20 20" aria-hidden>
      <rect width="20" height="20" rx="4" fill={colour} />
      <g fill="none" stroke="#ffffff" strokeWidth="1.3" strokeLinecap="round" strokeLinejoin="round">
        {mark}
      </g>
    </svg>
  )
}
