// What keys, presses and the clipboard do with selections, in a real browser.

import type { TextSelection } from 'prosemirror-state'
import { afterAll, expect, test } from 'vitest'
import type { Page } from 'playwright-core'
import { pageBrowser } from '../../../../test/fakes/browser-page'
import { docxBytes } from '../../../../test/fakes/docx'

const { inDocsPage, end } = pageBrowser()
afterAll(end)

/**
 * Text and properties go into the XML as they are, so neither may hold a bare ampersand or angle
 * bracket. The blanks at the ends of the text are kept.
 */
const p = (text: string, pPr = ''): string => `<w:p><w:pPr>${pPr}</w:pPr><w:r><w:t xml:space="preserve">${text}</w:t></w:r></w:p>`
const row = (...cells: string[]): string => `<w:tr>${cells.map(text => `<w:tc>${p(text)}</w:tc>`).join('')}</w:tr>`

/**
 * A slash stands between blocks and a star for what is no text. Empty paragraphs add a slash of
 * their own, which is why many patterns below allow several in a row.
 */
const selected = (page: Page): Promise<string> =>
  page.evaluate(() => {
    const { state } = globalThis.shown.view
    return state.doc.textBetween(state.selection.from, state.selection.to, '/', '*')
  })

/**
 * Opens a new document in the page and puts the cursor at its start or its end. The bytes travel
 * as base64, since they have to reach the page as plain data. The layout is awaited first, so that
 * keys and clicks meet finished pages.
 */
async function show(page: Page, body: string, isAtEnd = false, parts: Record<string, string> = {}): Promise<void> {
  const text = Buffer.from(await docxBytes(body, parts)).toString('base64')
  await page.evaluate(
    async ([file, atEnd]) => {
      const { editor } = await globalThis.showDocument(file as string)
      globalThis.shown = editor
      await editor.paged.whole()
      editor.view.focus()
      const { tr, doc, selection } = editor.view.state
      // This function runs in the page, where the imports of the test are unknown. The class is
      // therefore taken from the selection that is already there, which has to be one of text.
      const first = selection.constructor as unknown as { create(doc: unknown, at: number): never }
      // Position 1 is the start of the text in a first paragraph, and the size less 1 is the end
      // of the text in a last one.
      editor.view.dispatch(tr.setSelection(first.create(doc, atEnd ? doc.content.size - 1 : 1)))
    },
    [text, isAtEnd] as const,
  )
}

declare global {
  // Functions handed to page.evaluate see the page's globals and not the variables of the test.
  // The editor is left here by show, and later calls find it again.
  var shown: Awaited<ReturnType<typeof showDocument>>['editor']
}

test('a selection that begins beside a table takes its rows one by one, and goes on behind it', async () => {
  const body = `${p('above')}<w:tbl><w:tblGrid><w:gridCol w:w="2000"/><w:gridCol w:w="2000"/></w:tblGrid>${row('a1', 'b1')}${row('a2', 'b2')}</w:tbl>${p('below')}`
  await inDocsPage(async page => {
    // Each row has a key, the end of the document to begin at, the exact selection after each of
    // the first presses, and a pattern for the one after the fifth.
    for (const [key, isAtEnd, rows, last] of [
      ['Shift+ArrowDown', false, ['above/a1/b1', 'above/a1/b1/a2/b2'], /^above\/+a1\/b1\/+a2\/b2\/+(?:below)?$/],
      ['Shift+ArrowUp', true, ['a2/b2/below', 'a1/b1/a2/b2/below'], /^(?:above)?\/*a1\/b1\/+a2\/b2\/+below$/],
      ['Control+Shift+ArrowDown', false, ['above', 'above/a1/b1', 'above/a1/b1/a2/b2'], /^above\/+a1\/b1\/+a2\/b2\/+(?:below)?$/],
      ['Control+Shift+ArrowUp', true, ['below', 'a2/b2/below', 'a1/b1/a2/b2/below'], /^(?:above)?\/*a1\/b1\/+a2\/b2\/+below$/],
    ] as const) {
      await show(page, body, isAtEnd)
      const texts: string[] = []
      // Five presses are more than the two or three that the listed steps take. The last one shows
      // that the selection does not fall back once it is past the table.
      for (let press = 0; press < 5; press++) {
        await page.keyboard.press(key)
        texts.push(await selected(page))
      }
      expect(texts.slice(0, rows.length), key).toEqual(rows)
      expect(texts.at(-1)).toMatch(last)
    }
  })
})

test('a selection that ends in an empty cell or right behind the table has all that lies between', async () => {
  const table = `<w:tbl><w:tblGrid><w:gridCol w:w="2000"/><w:gridCol w:w="2000"/></w:tblGrid>${row('Name', '')}${row('Place', '')}</w:tbl>`
  await inDocsPage(async page => {
    // The numbers count paragraphs from above: 0 is "above", 1 "Name", 2 the empty cell beside it,
    // 3 "Place", 4 the next empty cell and 5 "below".
    for (const [first, last, expected] of [
      [0, 2, /^above\/+Name\/*$/],
      [0, 4, /^above\/+Name\/+Place\/*$/],
      [1, 5, /^Name\/+Place\/*$/],
    ] as const) {
      await show(page, p('above') + table + p('below'))
      const paragraphs = page.locator('.text p')
      await paragraphs.nth(first).click({ position: { x: 0, y: 8 } })
      // The click may land behind the first letter, so Home makes sure that the selection begins
      // at the start of the line.
      await page.keyboard.press('Home')
      await paragraphs.nth(last).click({ position: { x: 0, y: 8 }, modifiers: ['Shift'] })
      // The last row ends at the start of "below", so the pattern has none of its letters.
      expect(await selected(page), `${first} to ${last}`).toMatch(expected)
    }
  })
})

test('Control and an arrow go from paragraph to paragraph, also over the end of a page', async () => {
  // A paragraph has 740 letters of this, so that sixteen of them need more than one page.
  const long = 'The lessee pays the rent in advance. '.repeat(20)
  await inDocsPage(async page => {
    await show(page, Array.from({ length: 16 }, (_, index) => p(`${index}. ${long}`)).join(''))
    const starts = async (key: string, presses: number): Promise<string[]> => {
      const found: string[] = []
      for (let press = 0; press < presses; press++) {
        await page.keyboard.press(key)
        found.push(
          await page.evaluate(() => {
            const { $head } = globalThis.shown.view.state.selection
            // The number before the first full stop names the paragraph. It counts only when the
            // cursor is at the very start, and any other place gives "inside".
            return $head.parentOffset === 0 ? $head.parent.textContent.split('.')[0]! : 'inside'
          }),
        )
      }
      return found
    }
    expect(await starts('Control+ArrowDown', 15)).toEqual(Array.from({ length: 15 }, (_, index) => String(index + 1)))
    // The cursor is at the start of paragraph 15 by now, so the first press upwards leads to 14
    // and not to the start of 15 again.
    expect(await starts('Control+ArrowUp', 3)).toEqual(['14', '13', '12'])
  })
})

test('what is cut and pasted while changes are tracked is commented in both places, in a text as in cells', async () => {
  const body = `<w:tbl><w:tblGrid><w:gridCol w:w="2000"/><w:gridCol w:w="2000"/></w:tblGrid>${row('rent', 'net')}${row('a2', 'b2')}</w:tbl>${p('below')}`
  await inDocsPage(async page => {
    for (const isOfCells of [true, false]) {
      await show(page, body)
      await page.evaluate(() => {
        Object.assign(crypto, { randomUUID: () => 'a-b-c-d-e' })
        const { view } = globalThis.shown
        const { tr, schema } = view.state
        tr.setDocAttribute('comments', [{ id: '7', author: 'Rui', text: 'Why?' }])
        // The table, its row, the cell and the paragraph each take one position to enter, so the
        // text of the first cell begins at 4, and "rent" ends at 8.
        view.dispatch(tr.addMark(4, 8, schema.marks.comment!.create({ ids: ['7'] })))
        // Recording begins after the comment is in place, so that the cut is the first change to
        // be tracked.
        globalThis.shown.setRecording(true)
      })
      // Dragging from one cell to the next selects cells, and a double click selects the word. The
      // two are cut and pasted in different ways.
      if (isOfCells) await page.locator('.text td').nth(0).dragTo(page.locator('.text td').nth(1))
      else await page.getByText('rent').dblclick()
      await page.keyboard.press('Control+x')
      await page.getByText(isOfCells ? 'a2' : 'below').click()
      await page.keyboard.press('Control+v')
      const commented = page.locator('.text .commented')
      // The first "rent" is the one that was cut, which stays in the text as deleted, and the
      // second is the pasted one.
      await expect.poll(() => commented.allTextContents()).toEqual(['rent', 'rent'])
      const comments = await page.evaluate(() => globalThis.shown.view.state.doc.attrs.comments)
      // The pasted text gets a copy of the comment under the next free number, 8, so that the two
      // places do not share one.
      expect(comments).toEqual(['7', '8'].map(id => ({ id, author: 'Rui', text: 'Why?' })))
    }
  })
})

test('two clicks on a reference select it, and nothing beside it', async () => {
  // The five runs of this field are shown as a single piece, which takes one position in the
  // document.
  const reference =
    '<w:r><w:fldChar w:fldCharType="begin"/></w:r><w:r><w:instrText> REF c </w:instrText></w:r><w:r><w:fldChar w:fldCharType="separate"/></w:r><w:r><w:t>Clause 3</w:t></w:r><w:r><w:fldChar w:fldCharType="end"/></w:r>'
  await inDocsPage(async page => {
    await show(page, `<w:p><w:r><w:t xml:space="preserve">as in </w:t></w:r>${reference}</w:p>`)
    await page.locator('.text .piece').dblclick()
    // The text begins at 1 and "as in " has six letters with its blanks, so the reference reaches
    // from 7 to 8. A selection from 6 would have the blank too.
    expect(await page.evaluate(() => [globalThis.shown.view.state.selection.from, globalThis.shown.view.state.selection.to])).toEqual([
      7, 8,
    ])
  })
})

test('two clicks on the first line in sight select the word below the pointer, and the text stays where it is', async () => {
  await inDocsPage(async page => {
    await show(page, p('landlord tenant').repeat(80))
    const [x, y, scrolled] = await page.evaluate(() => {
      const canvas = document.querySelector('.docs-canvas')!
      canvas.scrollTop = 200
      const { top } = canvas.getBoundingClientRect()
      // The first line whose top is not cut off by the edge of the canvas. The point lies 10
      // pixels into it and at half its height, which is within "landlord".
      const line = [...document.querySelectorAll('.text p')].map(one => one.getBoundingClientRect()).find(one => one.top >= top)!
      return [line.left + 10, line.top + line.height / 2, canvas.scrollTop] as const
    })
    // A document that is too short would scroll less far than it was told to, and the comparison
    // at the end would then prove little.
    expect(scrolled).toBe(200)
    await page.mouse.dblclick(x, y)
    expect(await selected(page)).toBe('landlord')
    expect(await page.evaluate(() => document.querySelector('.docs-canvas')!.scrollTop)).toBe(scrolled)
  })
})

/** All but the last paragraph, as the clipboard gets it. */
const copyAbove = (page: Page): Promise<string> =>
  page.evaluate(() => {
    // An empty page has none.
    Object.assign(crypto, { randomUUID: () => 'a-b-c-d-e' })
    const { view } = globalThis.shown
    const { tr, doc, selection } = view.state
    const text = selection.constructor as typeof TextSelection
    // The selection ends at the start of the last paragraph and takes none of its letters. With
    // "Rent", "The rent is due." and "Next" the size is 30 and the last paragraph takes 6, so it
    // reaches from 1 to 25.
    view.dispatch(tr.setSelection(text.create(doc, 1, doc.content.size - doc.lastChild!.nodeSize + 1)))
    // The HTML is handed back as a string, since the next call of show replaces the document that
    // it comes from.
    return view.serializeForClipboard(view.state.selection.content()).dom.innerHTML
  })

/**
 * Pastes by an event made here, without the clipboard of the system, and answers the text of each
 * block at the top level. References have no text of their own in the document, so the words that
 * they show are put in for them.
 */
const paste = (page: Page, html: string): Promise<string[]> =>
  page.evaluate(copied => {
    const clipboardData = new DataTransfer()
    clipboardData.setData('text/html', copied)
    // The listeners run before dispatchEvent returns, so the document can be read right after it.
    globalThis.shown.view.dom.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }))
    const { doc } = globalThis.shown.view.state
    return doc.children.map(node => node.textBetween(0, node.content.size, '', piece => piece.attrs.fields?.text ?? ''))
  }, html)

test('clauses of another document are put in above the heading at whose start they are pasted', async () => {
  await inDocsPage(async page => {
    await show(page, p('Rent') + p('The rent is due.') + p('Next'))
    const html = await copyAbove(page)
    // The new document has its cursor at the start of the heading, which is where the clauses go
    // in. The heading has to stay whole and keep its level to itself.
    await show(page, p('Final terms', '<w:outlineLvl w:val="0"/>'))
    expect(await paste(page, html)).toEqual(['Rent', 'The rent is due.', 'Final terms'])
  })
})

test('references between the clauses of another document follow the numbers that these get', async () => {
  const field = (name: string, text: string): string =>
    `<w:r><w:fldChar w:fldCharType="begin"/></w:r><w:r><w:instrText> REF ${name} \\r \\h </w:instrText></w:r><w:r><w:fldChar w:fldCharType="separate"/></w:r><w:r><w:t>${text}</w:t></w:r><w:r><w:fldChar w:fldCharType="end"/></w:r>`
  const marked = (name: string, text: string): string =>
    `<w:bookmarkStart w:id="1" w:name="${name}"/><w:r><w:t>${text}</w:t></w:r><w:bookmarkEnd w:id="1"/>`
  await inDocsPage(async page => {
    // Each paragraph but "End" becomes a clause of one new list. The cursor stays where show has
    // put it.
    const clauses = async (...texts: string[]): Promise<void> => {
      await show(page, texts.map(text => `<w:p>${text}</w:p>`).join('') + p('End'))
      await page.evaluate(() => {
        const { view, lists } = globalThis.shown
        const numId = lists.make('legal')
        const { tr, doc } = view.state
        doc.forEach((node, at) => {
          // Setting an attribute changes no sizes, so the positions of the old document hold for
          // the whole loop.
          if (node !== doc.lastChild) tr.setNodeAttribute(at, 'list', { numId, ilvl: 0 })
        })
        view.dispatch(tr)
      })
    }
    // The second reference names a bookmark that this document does not have, and shows 7.
    await clauses(marked('_Ref1', 'Rent'), `<w:r><w:t xml:space="preserve">See </w:t></w:r>${field('_Ref1', '1')}${field('_Ref9', '7')}`)
    const html = await copyAbove(page)
    // The bookmark here has the same name as the copied one, so a pasted reference could be
    // mistaken for one to "Parties".
    await clauses(marked('_Ref1', 'Parties'), `<w:r><w:t xml:space="preserve">As in </w:t></w:r>${field('_Ref1', '1')}`)
    await page.evaluate(() => {
      const { view } = globalThis.shown
      const { tr, doc, selection } = view.state
      view.dispatch(
        tr.setSelection((selection.constructor as typeof TextSelection).create(doc, doc.content.size - doc.lastChild!.nodeSize + 1)),
      )
    })
    // "Rent" was clause 1 and is now clause 3, so its reference shows 3. The 7 behind it has no
    // target to follow and stays, which gives "See 37". "As in 1" still means "Parties".
    expect(await paste(page, html)).toEqual(['Parties', 'As in 1', 'Rent', 'See 37', 'End'])
  })
})

test('clauses in two columns still count for themselves in another document', async () => {
  await inDocsPage(async page => {
    const numbers = (): Promise<string[]> =>
      page.locator('.text [data-marker]').evaluateAll(all => all.map(one => (one as HTMLElement).dataset.marker!))
    const grid = '<w:tblGrid><w:gridCol w:w="2000"/><w:gridCol w:w="2000"/></w:tblGrid>'
    await show(page, `${p('Lease')}<w:tbl>${grid}${row('Rent', 'Renda')}${row('Term', 'Prazo')}</w:tbl>${p('x')}${p('End')}`)
    await page.evaluate(() => {
      const { view, lists } = globalThis.shown
      const columns = [lists.make('legal'), lists.make('legal')]
      const { tr } = view.state
      let cell = 0
      view.state.doc.descendants((_, at, parent) => {
        // Cells are visited row by row, so even counts are the left column and odd ones the right:
        // "Rent" and "Term" share one list, "Renda" and "Prazo" the other.
        if (parent?.type.name === 'table_cell') tr.setNodeAttribute(at, 'list', { numId: columns[cell++ % 2], ilvl: 0 })
      })
      view.dispatch(tr)
    })
    // Read row by row, each column counts 1 and 2 for itself. A single list would give 1 to 4.
    await expect.poll(numbers).toEqual(['1.', '1.', '2.', '2.'])
    const html = await copyAbove(page)
    await show(page, p(''))
    await paste(page, html)
    await expect.poll(numbers).toEqual(['1.', '1.', '2.', '2.'])
  })
})

test('who selects everything goes on seeing his page, and has all of a text that can only be read, too', async () => {
  const settings = '<w:settings><w:documentProtection w:edit="readOnly" w:enforcement="1"/></w:settings>'
  await inDocsPage(async page => {
    // The paragraph 200 pixels below the top of the window, halfway across it, or undefined where
    // none is displayed.
    const inSight = (): Promise<string | undefined> =>
      page.evaluate(() => document.elementFromPoint(innerWidth / 2, 200)?.closest('.text p')?.textContent ?? undefined)
    for (const parts of [{}, { 'word/settings.xml': settings }] as Record<string, string>[]) {
      await show(page, p('landlord') + p('tenant').repeat(400) + p('signed'), false, parts)
      await page.keyboard.press('Control+a')
      await expect.poll(inSight).toBe('tenant')
      // One "landlord", 400 times "tenant" and one "signed" make 402 blocks, including those far
      // out of sight.
      expect(await page.evaluate(() => globalThis.shown.view.state.selection.content().content.childCount)).toBe(402)
      await page.keyboard.press('Control+End')
      await page.getByText('signed').waitFor()
    }
  })
})

test('whoever pastes a text of many pages sees its end, where he goes on', async () => {
  await inDocsPage(async page => {
    await show(page, p('Rent'), true)
    await paste(page, Array.from({ length: 400 }, (_, row) => `<p>Row ${row}</p>`).join(''))
    await page.evaluate(() => globalThis.shown.paged.whole())
    const isSeen = (): Promise<boolean> =>
      page.evaluate(() => {
        // The rows count from 0, so this is the last of the 400. A block that is not displayed may
        // have no height, and the height is therefore checked along with the place.
        const line = [...document.querySelectorAll('.text p')].find(one => one.textContent === 'Row 399')?.getBoundingClientRect()
        return line !== undefined && line.height > 0 && line.top > 0 && line.bottom < innerHeight
      })
    await expect.poll(isSeen).toBe(true)
  })
})

test('lines of contents keep their pages apart in another document', async () => {
  await inDocsPage(async page => {
    await show(page, p('Contents') + p('End'))
    await page.evaluate(() => {
      const { view } = globalThis.shown
      const { doc, schema, tr } = view.state
      const fieldDisplay = { kind: 'tocLine', left: 'Rent', right: '3', level: 1, num: '1.' }
      // The line is made by hand instead of being read from a file. It goes in right behind
      // "Contents".
      view.dispatch(tr.insert(doc.firstChild!.nodeSize, schema.node('kept', { block: { fieldDisplay } })))
    })
    const html = await copyAbove(page)
    await show(page, p(''))
    await paste(page, html)
    const [text, stops] = await page.evaluate(() => {
      const { textContent, attrs } = globalThis.shown.view.state.doc.child(1)
      return [textContent, attrs.format.tabStops]
    })
    // The line arrives as a paragraph of plain text: its number, a blank, the title, a tab and the
    // page. The stop at the right with its dots keeps the page apart. Where it stands is left
    // open.
    expect([text, stops]).toEqual(['1. Rent\t3', [{ pos: expect.any(Number), val: 'right', leader: 'dot' }]])
  })
})

test('lists that count in other ways than new ones still do so in another document', async () => {
  // The place of a form in its list is the level that it is for, and undefined leaves that level
  // as it is. In the second row the inner level shows its own count alone, so 1 and 2 stand
  // between the outer 1 and 2. The third row draws no numbers at all.
  const rows = [
    { looks: { letters: 'lowerLetter' as const }, levels: [0, 1, 2, 0], expected: ['a)', 'i.', '1.', 'b)'] },
    { looks: { forms: [undefined, { numFmt: 'decimal', lvlText: '%2.' }] }, levels: [0, 1, 1, 0], expected: ['1.', '1.', '2.', '2.'] },
    { looks: { forms: [{ numFmt: 'none', lvlText: '' }] }, levels: [0, 0, 0, 0], expected: [] },
  ]
  await inDocsPage(async page => {
    const numbers = (): Promise<string[]> =>
      page.locator('.text [data-marker]').evaluateAll(all => all.flatMap(one => (one as HTMLElement).dataset.marker || []))
    for (const { looks, levels, expected } of rows) {
      await show(page, p('Rent') + p('Monthly') + p('In advance') + p('Costs') + p('End'))
      await page.evaluate(
        ([look, ilvls]) => {
          const { view, lists } = globalThis.shown
          const numId = lists.make('ordered', look)
          const { tr, doc } = view.state
          doc.forEach((_, at, index) => {
            // There are four levels for five paragraphs, which leaves "End" out of the list.
            if (ilvls[index] !== undefined) tr.setNodeAttribute(at, 'list', { numId, ilvl: ilvls[index] })
          })
          view.dispatch(tr)
        },
        [looks, levels] as const,
      )
      // The source is checked before it is copied, so that a failure further down can be laid to
      // the pasting.
      await expect.poll(numbers).toEqual(expected)
      const html = await copyAbove(page)
      await show(page, p(''))
      expect(await paste(page, html)).toEqual(['Rent', 'Monthly', 'In advance', 'Costs'])
      await expect.poll(numbers).toEqual(expected)
    }
  })
})

test('what is written at the end of a line stays on its page, also where a break ends that', async () => {
  const broken = (text: string): string => `<w:p><w:r><w:t>${text}</w:t><w:br w:type="page"/></w:r></w:p>`
  // A star is the page break. The cursor begins before "Rent", and End stops before the star: what
  // is typed there stays on the page, and ArrowRight goes from there to the start of "Annex".
  // Delete at that place takes the break and does not join the paragraphs.
  const rows: [keys: string[], expected: string[]][] = [
    [
      ['End', 'x'],
      ['Rentx*', 'Annex', 'Plan*'],
    ],
    [
      ['End', 'Enter', 'x'],
      ['Rent', 'x*', 'Annex', 'Plan*'],
    ],
    [
      ['Shift+End', 'x'],
      ['x*', 'Annex', 'Plan*'],
    ],
    [
      ['End', 'ArrowRight', 'x'],
      ['Rent*', 'xAnnex', 'Plan*'],
    ],
    [
      ['ArrowDown', 'ArrowLeft', 'x'],
      ['Rentx*', 'Annex', 'Plan*'],
    ],
    [
      ['End', 'Shift+ArrowRight', 'Delete'],
      ['Rent', 'Annex', 'Plan*'],
    ],
    [
      ['End', 'Delete'],
      ['Rent', 'Annex', 'Plan*'],
    ],
    [
      ['Control+End', 'x'],
      ['Rent*', 'Annex', 'Plan*x'],
    ],
  ]
  await inDocsPage(async page => {
    for (const [keys, expected] of rows) {
      // Each row gets a new document, since the keys of the one before have changed it.
      await show(page, broken('Rent') + p('Annex') + broken('Plan'))
      for (const key of keys) await page.keyboard.press(key)
      const texts = await page.evaluate(() =>
        globalThis.shown.view.state.doc.children
          .filter(node => node.isTextblock)
          .map(node => node.textBetween(0, node.content.size, '', leaf => (leaf.type.name === 'break' ? '*' : ''))),
      )
      expect(texts, keys.join()).toEqual(expected)
    }
  })
})

test('a paragraph keeps its spacing, its lines and its page break in another document', async () => {
  // Some of these values are zero, such as the room after the paragraph. They have to arrive as
  // zeros and not get lost as if nothing had been said.
  const own =
    '<w:keepNext/><w:pageBreakBefore/><w:pBdr><w:top w:val="double" w:sz="12" w:space="4" w:color="FF0000"/><w:bottom w:val="single"/></w:pBdr>' +
    '<w:shd w:val="clear" w:fill="EEEEEE"/><w:spacing w:before="240" w:after="0" w:line="360" w:lineRule="auto"/><w:contextualSpacing w:val="0"/>'
  // The format of each block with the kind of its last child, which tells a page break within the
  // text from one that belongs to the paragraph.
  const formats = (page: Page): Promise<unknown[]> =>
    page.evaluate(() => globalThis.shown.view.state.doc.children.map(({ attrs, lastChild }) => [attrs.format, lastChild?.attrs.kind]))
  await inDocsPage(async page => {
    await show(page, p('Notice', own) + '<w:p><w:r><w:t>Page</w:t><w:br w:type="page"/></w:r></w:p>' + p('End'))
    const before = await formats(page)
    const html = await copyAbove(page)
    await show(page, p(''))
    await paste(page, html)
    const [notice, broken] = await formats(page)
    // The comparison is with what was read from the file, so the test need not know how a format
    // is written down.
    expect(notice).toEqual(before[0])
    expect(broken).toEqual([{}, 'page'])
  })
})

test('numbered headings of another document are clauses of the contract that they are pasted into', async () => {
  const level = '<w:lvl w:ilvl="0"><w:start w:val="1"/><w:numFmt w:val="decimal"/><w:lvlText w:val="%1."/></w:lvl>'
  const parts = {
    'word/styles.xml': '<w:styles><w:style w:type="paragraph" w:styleId="H"><w:name w:val="heading 1"/></w:style></w:styles>',
    'word/numbering.xml': `<w:numbering><w:abstractNum w:abstractNumId="0">${level}</w:abstractNum><w:num w:numId="1"><w:abstractNumId w:val="0"/></w:num></w:numbering>`,
  }
  // The paragraph has both the heading style and a number from the list in the parts above.
  const heading = (text: string): string => p(text, '<w:pStyle w:val="H"/><w:numPr><w:ilvl w:val="0"/><w:numId w:val="1"/></w:numPr>')
  await inDocsPage(async page => {
    await show(page, heading('Licence') + p('It is granted.') + p('End'), false, parts)
    const html = await copyAbove(page)
    await show(page, p('Parties') + p('Law'))
    await page.evaluate(() => {
      const { view, lists } = globalThis.shown
      const numId = lists.make('legal')
      const { tr, doc, selection } = view.state
      doc.forEach((_, at) => void tr.setNodeAttribute(at, 'list', { numId, ilvl: 0 }))
      const text = selection.constructor as typeof TextSelection
      // The attributes set before have made a new document, and a selection has to point into the
      // one that the transaction has now. "Parties" takes 9 positions, so 10 is the start of
      // "Law".
      view.dispatch(tr.setSelection(text.create(tr.doc, doc.firstChild!.nodeSize + 1)))
    })
    expect(await paste(page, html)).toEqual(['Parties', 'Licence', 'It is granted.', 'Law'])
    const numbers = page.locator('.text [data-marker]')
    // "Licence" counts on in the list of the contract and moves "Law" from 2 to 3. The sentence
    // below the heading had no number and gets none.
    await expect.poll(() => numbers.evaluateAll(all => all.map(one => (one as HTMLElement).dataset.marker))).toEqual(['1.', '2.', '3.'])
  })
})

test('who goes through a line with the arrows and writes beside a picture or the number of a note keeps it', async () => {
  const mark = '<w:r><w:footnoteReference w:id="2"/></w:r>'
  const body = `<w:p><w:r><w:t>ab</w:t></w:r>${mark}<w:bookmarkStart w:id="1" w:name="a"/><w:r><w:t>cd</w:t></w:r><w:bookmarkEnd w:id="1"/>${mark}</w:p>`
  const words = (page: Page): Promise<string> =>
    page.evaluate(() => {
      const { doc } = globalThis.shown.view.state
      return doc.firstChild!.textBetween(0, doc.firstChild!.content.size, '', '*')
    })
  await inDocsPage(async page => {
    // The document is shown once, so each row goes on with the text and the cursor that the one
    // before has left.
    await show(page, body)
    // The number of a note takes one press, as a letter does. Three presses from the start pass a,
    // b and the first note, so x stands behind it. Three more pass c, d and the second note. Two
    // back from behind y lead before that note, where z goes in.
    for (const [keys, text] of [
      ['ArrowRight ArrowRight ArrowRight x', 'ab*xcd*'],
      ['ArrowRight ArrowRight ArrowRight y', 'ab*xcd*y'],
      ['ArrowLeft ArrowLeft z', 'ab*xcdz*y'],
    ] as const) {
      for (const key of keys.split(' ')) await page.keyboard.press(key)
      expect(await words(page), keys).toBe(text)
    }
  })
})

test('a command means what has just been selected, also before the browser has told of it', async () => {
  await inDocsPage(async page => {
    await show(page, p('The rent'), true)
    const seen = await page.evaluate(() => {
      // The browser tells of a changed selection later, by an event. All of this runs in one call,
      // so the command comes before that event and has to find the new selection all the same.
      getSelection()!.modify('extend', 'backward', 'word')
      let text = ''
      globalThis.shown.run(({ doc, selection: { from, to } }) => {
        text = doc.textBetween(from, to)
        return true
      })
      return text
    })
    expect(seen).toBe('rent')
  })
})
