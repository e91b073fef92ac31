// Judgments, statements and bills made up for measuring what becomes of them after they were printed.

const NAMESPACES = ['office', 'style', 'text', 'table']
  .map(name => `xmlns:${name}="urn:oasis:names:tc:opendocument:xmlns:${name}:1.0"`)
  .concat('xmlns:fo="urn:oasis:names:tc:opendocument:xmlns:xsl-fo-compatible:1.0"')
  .join(' ')

/**
 * A paragraph takes at most six of these in a row, as many as there are, so none comes twice in
 * it. With fewer sentences here that would no longer hold.
 */
const SENTENCES = [
  'The cross-examination of the witness began on the second day and ended before the afternoon had gone.',
  'Counsel for the defendant submitted that a set-off was available to her client under the terms of the lease.',
  'I do not accept that submission, because nothing in the correspondence supports the construction that he puts forward.',
  'The well-known principle is that a party who has elected between remedies cannot afterwards go back on that election.',
  'It follows that the appeal must be dismissed with costs.',
  'An affidavit sworn by the office manager confirms the dates on which the rent had been received.',
]

/** About eight pages of numbered paragraphs, some with a quotation between them, below headings. */
export function judgmentMarkup(sizePt: number): string {
  // Everything follows from `part` and `at`, without chance, so two calls with the same size give
  // the same markup.
  const parts = ['Introduction', 'The facts', 'The law', 'Discussion', 'Conclusion'].map((title, part) => {
    const paragraphs = Array.from({ length: 14 }, (_, at) => {
      // Two to six sentences. Part 1 with `at` 3 gives (1 + 9) % 5 = 0, so two.
      const count = 2 + ((part + at * 3) % 5)
      // The start moves on by two with each paragraph and wraps around at the end of the list.
      // Part 1 with `at` 3 starts at 7 % 6 = 1 and joins the sentences at 1 and 2.
      const text = Array.from({ length: count }, (_each, next) => SENTENCES[(part + at * 2 + next) % SENTENCES.length]).join(' ')
      // True for `at` 4 and 10 of the 14, so each part has two quotations.
      const quotation = at % 6 === 4 ? `<text:p text:style-name="Quotation">${SENTENCES[(at + part) % SENTENCES.length]}</text:p>` : ''
      // Each paragraph is a list of its own, because headings and quotations stand between them.
      // Without `continue-numbering` every one of them would be number 1.
      return `<text:list text:style-name="Numbers" text:continue-numbering="true"><text:list-item><text:p text:style-name="Body">${text}</text:p></text:list-item></text:list>${quotation}`
    })
    return `<text:h text:style-name="Heading" text:outline-level="1">${title}</text:h>${paragraphs.join('')}`
  })
  // All styles share font and size, so `sizePt` changes headings, quotations and page numbers
  // along with the body. The names must match those that the paragraphs above use.
  const style = (name: string, paragraph: string, text = '') =>
    `<style:style style:name="${name}" style:family="paragraph"><style:paragraph-properties ${paragraph}/><style:text-properties style:font-name="Liberation Serif" fo:font-size="${sizePt}pt" ${text}/></style:style>`
  return `<?xml version="1.0" encoding="UTF-8"?><office:document ${NAMESPACES} office:version="1.2" office:mimetype="application/vnd.oasis.opendocument.text">
    <office:automatic-styles>${style('Body', 'fo:text-align="justify" fo:margin-bottom="0.3cm"')}
      ${style('Quotation', 'fo:text-align="justify" fo:margin-left="2cm" fo:margin-right="1cm" fo:margin-bottom="0.3cm"')}
      ${style('Heading', 'fo:margin-top="0.5cm" fo:margin-bottom="0.3cm" fo:keep-with-next="always"', 'fo:font-weight="bold"')}${style('Foot', 'fo:text-align="center"')}
      <text:list-style style:name="Numbers"><text:list-level-style-number text:level="1" style:num-format="1" style:num-suffix=".">
        <style:list-level-properties text:list-level-position-and-space-mode="label-alignment"><style:list-level-label-alignment text:label-followed-by="listtab" fo:text-indent="-1cm" fo:margin-left="1cm"/></style:list-level-properties>
      </text:list-level-style-number></text:list-style>
      <style:page-layout style:name="Page"><style:page-layout-properties fo:page-width="21cm" fo:page-height="29.7cm" fo:margin="2.5cm"/>
        <style:footer-style><style:header-footer-properties fo:margin-top="0.6cm"/></style:footer-style></style:page-layout></office:automatic-styles>
    <office:master-styles><style:master-page style:name="Standard" style:page-layout-name="Page">
      <style:footer><text:p text:style-name="Foot"><text:page-number/></text:p></style:footer></style:master-page></office:master-styles>
    <office:body><office:text>${parts.join('')}</office:text></office:body></office:document>`
}

/**
 * The first row is the head. A row may be shorter than `widthsCm`, as the headings within the bill
 * are: its other cells are then printed empty.
 */
export interface PrintedTable {
  name: string
  /** Numbers are amounts, as they are printed with two decimals. */
  rows: readonly (readonly (string | number)[])[]
  /**
   * One for each column. `tableMarkup` makes as many cells as there are widths, so a value beyond
   * them would not be printed. Their sum must stay within the 17 cm that the margins leave of the
   * page.
   */
  widthsCm: readonly number[]
  /**
   * The least height: a row whose text needs more grows.
   */
  rowCm: number
  isRuled: boolean
}

const DETAILS = ['Standing order, rent', 'Card payment, stationery', 'Transfer from client account', 'Court fee', 'Bank charges']

/**
 * Opens with 10,000 and books each row before showing its balance: 10.00 out leaves 9,990.00,
 * 89.19 out leaves 9,900.81, and 168.38 in makes 10,069.19.
 */
function statement(count: number): PrintedTable['rows'] {
  let balance = 10_000
  const rows = Array.from({ length: count }, (_, at) => {
    // From 10.00 to 909.99. As 7,919 is a prime that does not divide 90,000, no amount comes twice
    // in a statement of these lengths.
    const amount = 10 + ((at * 7_919) % 90_000) / 100
    const isIn = at % 3 === 2
    balance += isIn ? amount : -amount
    // Days stop at 28, so that each date exists in every month. Row 27 has 28/01/2026 and row 28
    // has 01/02/2026.
    const date = `${String((at % 28) + 1).padStart(2, '0')}/${String((Math.floor(at / 28) % 12) + 1).padStart(2, '0')}/2026`
    // The side without an amount is an empty text, since a 0 would be printed as 0.00. Only the
    // balance shown is rounded; the running one keeps its tiny binary errors, which are far below
    // a cent.
    return [date, DETAILS[at % DETAILS.length]!, isIn ? '' : amount, isIn ? amount : '', Math.round(balance * 100) / 100]
  })
  return [['Date', 'Details', 'Paid out', 'Paid in', 'Balance'], ...rows]
}

/**
 * The letters of the tenants repeat after 26 flats, but the number of the flat and the service
 * charge, from 12.50 to 161.50, tell all rows apart.
 */
const RENTS = [
  ['Unit', 'Tenant', 'Rent', 'Service charge'],
  ...Array.from({ length: 150 }, (_, at) => [`Flat ${at + 1}`, `Tenant ${String.fromCharCode(65 + (at % 26))}. Smith`, 850, 12.5 + at]),
]
/**
 * Rows of one cell are headings. The total is written by hand and adds up: 6.5 + 3 + 2.25 + 1 =
 * 12.75 hours, and the amounts make 3,032.50. Change it along with any row.
 */
const BILL = [
  ['Work', 'Hours', 'Amount'],
  ['Court'],
  ['Statement of claim', 6.5, 1300],
  ['Hearing', 3, 600],
  ['Letters'],
  ['To the other side', 2.25, 450],
  ['To the client', 1, 200],
  ['Expenses'],
  ['Court fee', '', 450],
  ['Copies', '', 32.5],
  ['Total', 12.75, 3032.5],
]

/**
 * The statements differ in length, row height and ruling but share their columns, so that what is
 * measured on them can be compared.
 */
export const PRINTED_TABLES: readonly PrintedTable[] = [
  { name: 'statement, tight rows', rows: statement(180), widthsCm: [2.4, 6, 2.6, 2.6, 2.8], rowCm: 0.5, isRuled: false },
  { name: 'statement, wide rows', rows: statement(120), widthsCm: [2.4, 6, 2.6, 2.6, 2.8], rowCm: 1.05, isRuled: false },
  { name: 'statement, ruled', rows: statement(150), widthsCm: [2.4, 6, 2.6, 2.6, 2.8], rowCm: 0.6, isRuled: true },
  { name: 'rent roll', rows: RENTS, widthsCm: [3, 5, 3, 4], rowCm: 0.6, isRuled: false },
  { name: 'bill with headings', rows: BILL, widthsCm: [7, 3, 3], rowCm: 0.55, isRuled: false },
]

/** A text with the table, whose head stands on every page. */
export function tableMarkup({ rows, widthsCm, rowCm, isRuled }: PrintedTable): string {
  // The names C0, C1 and so on tie each column of the table to the style that holds its width.
  const columns = widthsCm.map((width, at) => [`C${at}`, width] as const)
  // The type alone decides the look: numbers are set to the right with two decimals, texts to the
  // left. Values enter the markup as they are, so the tables above keep to texts without & and <.
  const cell = (value: string | number | undefined): string => {
    const text = typeof value === 'number' ? amountText(value) : (value ?? '')
    const style = typeof value === 'number' ? 'Amount' : 'Cell'
    return `<table:table-cell table:style-name="Border"><text:p text:style-name="${style}">${text}</text:p></table:table-cell>`
  }
  // Goes by the widths and not by the cells, so that a short row still fills all columns.
  const row = (cells: readonly (string | number)[]): string =>
    `<table:table-row table:style-name="Row">${widthsCm.map((_, at) => cell(cells[at])).join('')}</table:table-row>`
  // The head goes into `table-header-rows`, which is what repeats it on each page. There must be
  // at least one row.
  const [head, ...rest] = rows
  return `<?xml version="1.0" encoding="UTF-8"?><office:document ${NAMESPACES} office:version="1.2" office:mimetype="application/vnd.oasis.opendocument.text">
    <office:automatic-styles>
      ${columns.map(([name, width]) => `<style:style style:name="${name}" style:family="table-column"><style:table-column-properties style:column-width="${width}cm"/></style:style>`).join('')}
      <style:style style:name="Table" style:family="table"><style:table-properties style:width="${widthsCm.reduce((sum, width) => sum + width, 0)}cm" table:align="left"/></style:style>
      <style:style style:name="Row" style:family="table-row"><style:table-row-properties style:min-row-height="${rowCm}cm"/></style:style>
      <style:style style:name="Border" style:family="table-cell"><style:table-cell-properties fo:border="${isRuled ? '0.5pt solid #000000' : 'none'}" fo:padding="0.05cm"/></style:style>
      ${['Cell', 'Amount'].map(name => `<style:style style:name="${name}" style:family="paragraph"><style:paragraph-properties fo:text-align="${name === 'Cell' ? 'start' : 'end'}"/><style:text-properties style:font-name="Liberation Sans" fo:font-size="10pt"/></style:style>`).join('')}
      <style:page-layout style:name="Page"><style:page-layout-properties fo:page-width="21cm" fo:page-height="29.7cm" fo:margin="2cm"/></style:page-layout></office:automatic-styles>
    <office:master-styles><style:master-page style:name="Standard" style:page-layout-name="Page"/></office:master-styles>
    <office:body><office:text><text:p text:style-name="Cell">Account 4711 of the firm</text:p>
      <table:table table:style-name="Table">${columns.map(([name]) => `<table:table-column table:style-name="${name}"/>`).join('')}
      <table:table-header-rows>${row(head!)}</table:table-header-rows>${rest.map(row).join('')}</table:table></office:text></office:body></office:document>`
}

/**
 * The locale is fixed, so that the separators do not depend on the machine: 1300 becomes 1,300.00.
 * Hours pass through here too, and 6.5 becomes 6.50.
 */
function amountText(value: number): string {
  return value.toLocaleString('en-US', { minimumFractionDigits: 2, maximumFractionDigits: 2 })
}
