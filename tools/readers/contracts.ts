// Contracts made up for measuring: everything that such documents have, in the looks that they come in.

export interface ContractLook {
  align: 'justify' | 'start'
  /** Paragraphs begin with an indent, or stand apart. */
  isIndented: boolean
  columns: number
  sizePt: number
}

export const CONTRACT_LOOKS: readonly ContractLook[] = [
  { align: 'justify', isIndented: false, columns: 1, sizePt: 11 },
  { align: 'start', isIndented: false, columns: 1, sizePt: 12 },
  { align: 'justify', isIndented: true, columns: 1, sizePt: 10 },
  { align: 'start', isIndented: true, columns: 1, sizePt: 11 },
  { align: 'justify', isIndented: false, columns: 2, sizePt: 9 },
  { align: 'start', isIndented: true, columns: 2, sizePt: 10 },
]

const WORDS =
  `the seller shall deliver to buyer all documents that relate said property within thirty days after notice by either party hereto
  and any amendment of this agreement is valid only if made in writing without prejudice to rights which have accrued under applicable
  law court tribunal a an on for from with be or such other obligations including confidentiality indemnification termination payment
  as reasonably required in accordance with clause above unless otherwise agreed between them`.split(/\s+/)

const NAMESPACES = ['office', 'style', 'text', 'table']
  .map(name => `xmlns:${name}="urn:oasis:names:tc:opendocument:xmlns:${name}:1.0"`)
  .concat('xmlns:fo="urn:oasis:names:tc:opendocument:xmlns:xsl-fo-compatible:1.0"')
  .join(' ')

/** Flat OpenDocument markup of about six pages. */
export function contractMarkup(look: ContractLook): string {
  const text = new Words(look.sizePt + look.columns * 100)
  const clauses = Array.from({ length: 12 }, (_, index) => clause(index + 1, text))
  return `<?xml version="1.0" encoding="UTF-8"?><office:document ${NAMESPACES} office:version="1.2" office:mimetype="application/vnd.oasis.opendocument.text">
    ${stylesOf(look)}
    <office:body><office:text>
      <text:h text:style-name="Title" text:outline-level="1">Agreement on the sale of shares</text:h>
      <text:section text:name="Clauses" text:style-name="Columns">${clauses.join('')}</text:section>
    </office:text></office:body></office:document>`
}

function clause(number: number, text: Words): string {
  const paragraph = (content: string, style = 'Body') => `<text:p text:style-name="${style}">${content}</text:p>`
  const item = (words: number, inner = '') => `<text:list-item>${paragraph(text.sentence(words), 'Item')}${inner}</text:list-item>`
  const bullets = `<text:list text:style-name="Bullets">${item(9)}${item(24, `<text:list>${item(8)}${item(20)}</text:list>`)}${item(6)}</text:list>`
  const numbers = `<text:list text:style-name="Numbers">${[14, 30, 7].map(words => item(words)).join('')}</text:list>`
  const note = `<text:note text:note-class="footnote"><text:note-citation>1</text:note-citation><text:note-body>${paragraph(text.sentence(12), 'Note')}</text:note-body></text:note>`
  const kinds = [bullets, numbers, tableOf(text, 'Ruled'), tableOf(text, 'Plain')]
  return [
    `<text:h text:style-name="Heading" text:outline-level="2">${number}. ${text.phrase(3)}</text:h>`,
    paragraph(text.sentence(45) + (number % 3 === 1 ? note : '')),
    paragraph(`${text.sentence(30)} ${text.sentence(50)}`),
    kinds[number % kinds.length],
    paragraph(text.sentence(12)),
    paragraph(`${text.sentence(38)} ${text.sentence(16)}`),
  ].join('')
}

function tableOf(text: Words, style: string): string {
  const cell = (content: string) =>
    `<table:table-cell table:style-name="${style}Cell"><text:p text:style-name="Cell">${content}</text:p></table:table-cell>`
  const rows = Array.from({ length: 5 }, (_, row) => {
    const cells = [text.phrase(2), text.phrase(1), `${(row + 1) * 1250}.00`].map(cell)
    return `<table:table-row>${cells.join('')}</table:table-row>`
  })
  return `<table:table><table:table-column table:number-columns-repeated="3"/>${rows.join('')}</table:table>`
}

function stylesOf({ align, isIndented, columns, sizePt }: ContractLook): string {
  const style = (name: string, paragraph: string, text = '') =>
    `<style:style style:name="${name}" style:family="paragraph"><style:paragraph-properties ${paragraph}/>
      <style:text-properties style:font-name="Liberation Serif" fo:font-size="${sizePt}pt" ${text}/></style:style>`
  const body = isIndented ? 'fo:text-indent="0.6cm"' : 'fo:margin-bottom="0.25cm"'
  const level = (number: number, kind: string) =>
    `<text:list-level-style-${kind} text:level="${number}" ${kind === 'bullet' ? 'text:bullet-char="•"' : 'style:num-format="1" style:num-suffix="."'}>
      <style:list-level-properties text:list-level-position-and-space-mode="label-alignment"><style:list-level-label-alignment
        text:label-followed-by="listtab" fo:text-indent="-0.6cm" fo:margin-left="${number * 0.8 + 0.4}cm"/></style:list-level-properties>
    </text:list-level-style-${kind}>`
  return `<office:automatic-styles>
      ${style('Title', 'fo:text-align="center" fo:margin-bottom="0.6cm"', 'fo:font-weight="bold"')}
      ${style('Heading', 'fo:margin-top="0.3cm" fo:margin-bottom="0.2cm" fo:keep-with-next="always"', 'fo:font-weight="bold"')}
      ${style('Body', `fo:text-align="${align}" ${body}`)}${style('Item', `fo:text-align="${align}"`)}${style('Note', '')}${style('Cell', '')}${style('Foot', 'fo:text-align="center"')}
      <style:style style:name="Columns" style:family="section"><style:section-properties>
        <style:columns fo:column-count="${columns}" fo:column-gap="0.8cm"/></style:section-properties></style:style>
      <style:style style:name="RuledCell" style:family="table-cell"><style:table-cell-properties fo:border="0.5pt solid #000000" fo:padding="0.1cm"/></style:style>
      <style:style style:name="PlainCell" style:family="table-cell"><style:table-cell-properties fo:border="none" fo:padding="0.1cm"/></style:style>
      <text:list-style style:name="Bullets">${level(1, 'bullet')}${level(2, 'bullet')}</text:list-style>
      <text:list-style style:name="Numbers">${level(1, 'number')}</text:list-style>
      <style:page-layout style:name="Page"><style:page-layout-properties fo:page-width="21cm" fo:page-height="29.7cm" fo:margin="2.2cm"/>
        <style:header-style><style:header-footer-properties fo:margin-bottom="0.6cm"/></style:header-style>
        <style:footer-style><style:header-footer-properties fo:margin-top="0.6cm"/></style:footer-style></style:page-layout>
    </office:automatic-styles>
    <office:master-styles><style:master-page style:name="Standard" style:page-layout-name="Page">
      <style:header><text:p text:style-name="Foot">Draft of the parties, strictly confidential</text:p></style:header>
      <style:footer><text:p text:style-name="Foot">Page <text:page-number/> of <text:page-count/></text:p></style:footer>
    </style:master-page></office:master-styles>`
}

/** The same words for the same seed. */
class Words {
  #seed: number

  constructor(seed: number) {
    this.#seed = seed
  }

  phrase(count: number): string {
    const words = Array.from({ length: count }, () => {
      this.#seed = (this.#seed * 48271) % 2147483647
      return WORDS[this.#seed % WORDS.length]!
    }).join(' ')
    return words[0]!.toUpperCase() + words.slice(1)
  }

  sentence(count: number): string {
    return `${this.phrase(count)}.`
  }
}
