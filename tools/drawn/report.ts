// The page of pictures: documents that differ most come first, the pages of each in their order.

import { escapeXmlText } from '../../main/office-graphics/xml'

export interface ComparedPage {
  /** Of its pixels that differ. */
  share: number
  /** Names of picture files; nothing where one side has no such page. */
  ours?: string
  theirs?: string
  /**
   * Missing when either side lacks the page, as there is then nothing to compare.
   */
  difference?: string
}

export interface ComparedDocument {
  name: string
  /**
   * The mean of the shares of its pages, where a page that one side lacks counts as 1.
   */
  share: number
  /**
   * As many as the longer of the two documents has.
   */
  pages: readonly ComparedPage[]
}

const STYLE = `
  body { font: 14px system-ui; margin: 24px; background: #eee; color: #222 }
  td, th { padding: 2px 16px 2px 0; text-align: left }
  h2 { margin: 40px 0 0 }
  .page { display: grid; grid-template-columns: repeat(3, minmax(0, 1fr)); gap: 12px; margin: 12px 0 24px }
  .page p { grid-column: 1 / -1; margin: 0 }
  img, .none { width: 100%; background: white; box-shadow: 0 0 3px #888 }
  .none { padding: 40% 0; text-align: center; box-sizing: border-box }`

/**
 * Keeps the order it is given, so the caller has to sort first.
 */
export function reportOf(title: string, documents: readonly ComparedDocument[]): string {
  const rows = documents.map(({ name, share, pages }, at) => {
    // Counts only pages with a picture, so documents of three and two pages show 3 / 2.
    const counts = [pages.filter(({ ours }) => ours).length, pages.filter(({ theirs }) => theirs).length]
    // The link and the heading below use the same index, as two documents may share a name. The
    // HTML parser closes the open cells and rows itself.
    return `<tr><td>${percent(share)}<td>${counts.join(' / ')}<td><a href="#${at}">${escapeXmlText(name)}</a>`
  })
  const sections = documents.map(
    ({ name, share, pages }, at) =>
      `<h2 id="${at}">${escapeXmlText(name)}, ${percent(share)}</h2>${pages.map((page, index) => pageOf(page, index + 1)).join('')}`,
  )
  return `<!doctype html><meta charset="utf-8"><title>${title}</title><style>${STYLE}</style>
<h1>${title}</h1>
<p>Left ours, in the middle the other program's. On the right, red is what only we draw there, blue what only the other does.</p>
<table><tr><th>differs<th>pages<th>document${rows.join('\n')}</table>
${sections.join('\n')}`
}

function pageOf({ share, ours, theirs, difference }: ComparedPage, number: number): string {
  const picture = (file: string | undefined): string =>
    file ? `<img loading="lazy" src="${file}">` : '<div class="none">no such page</div>'
  // Without a difference the third column stays empty, while a side that lacks the page gets a
  // placeholder, so ours and theirs keep their columns.
  return `<div class="page"><p>Page ${number}, ${percent(share)}</p>${picture(ours)}${picture(theirs)}${difference ? picture(difference) : ''}</div>`
}

export function percent(share: number): string {
  // One decimal: 0.1234 becomes 12.3 %, and a share below 0.0005 shows as 0.0 %.
  return `${(share * 100).toFixed(1)} %`
}
