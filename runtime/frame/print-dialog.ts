// Asks on which printer, how often and which pages. Their paper follows from their size (`printed-pages.ts`).

import { element } from './elements'
import { ownTexts } from './language'
import { button, createModal, field } from './modal'
import { readPages } from '../printed-pages'

export interface PrintDialog {
  title: string
  printers: readonly string[]
  usualPrinter?: string
  /** Missing where nobody knows it. */
  pageCount?: number
}

export interface PrintOrder {
  printer: string
  copies: number
  /** Such as "1-5,8", in rising order; empty for all. */
  pages: string
}

const MOST_COPIES = 999

/** Nothing when the user cancels. */
export function askForPrintOrder({ title, printers, usualPrinter, pageCount }: PrintDialog): Promise<PrintOrder | undefined> {
  return new Promise(resolve => {
    const texts = ownTexts()
    const finish = (order?: PrintOrder): void => {
      void modal.close().then(() => resolve(order))
    }
    const modal = createModal({ title: texts.print, className: 'small-dialog', dismiss: finish })
    const printer = element(
      'select',
      { className: 'input' },
      ...printers.map(name => element('option', { selected: name === usualPrinter }, name)),
    )
    const copies = element('input', { type: 'number', className: 'input', min: '1', max: String(MOST_COPIES), value: '1', required: true })
    const pages = element('input', { type: 'text', className: 'input', placeholder: texts.allPages, title: texts.pagesExample, dir: 'ltr' })
    const complaint = element('p', { className: 'complaint', role: 'alert' })

    const print = (): void => {
      const wanted = readPages(pages.value, pageCount)
      if (!copies.checkValidity()) {
        complaint.textContent = `${texts.copies}: 1-${MOST_COPIES}`
        copies.focus()
        return copies.select()
      }
      if (wanted !== undefined) return finish({ printer: printer.value, copies: copies.valueAsNumber, pages: wanted })
      const isElsewhere = readPages(pages.value) !== undefined
      const all = pageCount === 1 ? '1' : `1-${pageCount}`
      complaint.textContent = isElsewhere ? texts.pagesOfDocument.replace('{pages}', all) : texts.pagesExample
      pages.select()
    }
    modal.box.addEventListener('keydown', event => {
      if (event.key !== 'Enter' || !(event.target instanceof HTMLInputElement)) return
      // The page that gets the keyboard back would write an empty line.
      event.preventDefault()
      print()
    })
    modal.box.append(
      element('p', { className: 'dialog-line' }, title),
      element('div', { className: 'fields' }, field(texts.printer, printer), field(texts.copies, copies), field(texts.pages, pages)),
      complaint,
      element('div', { className: 'dialog-actions' }, button(texts.cancel, 'plain', finish), button(texts.print, 'primary', print)),
    )
    // Here Enter prints; the list of printers would open with it.
    modal.show(copies)
    copies.select()
  })
}
