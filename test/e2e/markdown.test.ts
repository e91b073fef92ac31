// A note with pictures in the real program: written, saved, renamed, saved elsewhere, exported, and opened again.

import { once } from 'node:events'
import { existsSync, mkdirSync, readFileSync, readdirSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import type { Frame } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { parseDocx } from '../../main/docx'
import { ZipArchive } from '../../main/files/zip'
import { inText } from '../fakes/document-text'
import { firstPageOf, rightmostLetterOf } from '../fakes/pdfium'
import { startProgram, type StartedProgram } from '../fakes/program'
import { pageInSight } from '../fakes/steered-browser'
import { testFolder } from '../fakes/test-folder'

const folder = testFolder()
let program: StartedProgram

beforeAll(async () => {
  mkdirSync(join(folder, 'case'))
  mkdirSync(join(folder, 'new'))
  writeFileSync(join(folder, 'case/notes.md'), '')
  program = await startProgram({ userData: folder, arguments: ['case/notes.md'] })
})

afterAll(() => program?.stop())

const read = (name: string): string => readFileSync(join(folder, name), 'utf8')
const pictures = (name: string): string[] => readdirSync(join(folder, name, 'assets')).filter(file => file.endsWith('.png'))

const open = (name: string): Promise<Frame> => program.open(join(folder, name))
const saveTo = (name: string): Promise<void> => program.enterPath(join(folder, name))

/** As after a copy in another program. */
async function pastePicture(page: Frame, colour: string): Promise<void> {
  await page.evaluate(async fill => {
    const canvas = new OffscreenCanvas(120, 80)
    const context = canvas.getContext('2d')!
    context.fillStyle = fill
    context.fillRect(0, 0, 120, 80)
    const clipboardData = new DataTransfer()
    clipboardData.items.add(new File([await canvas.convertToBlob()], 'image.png', { type: 'image/png' }))
    document.querySelector('.cm-content')!.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }))
  }, colour)
}

/** Widths as shown; 0 for one that could not be loaded. */
function shownPictures(page: Frame): Promise<number[]> {
  return page.locator('.markdown-preview img').evaluateAll(images => images.map(image => (image as HTMLImageElement).naturalWidth))
}

test('a note keeps its pictures wherever it goes', async () => {
  const page = await program.page('markdown')
  const source = page.getByRole('textbox', { name: 'Text' })
  await source.click()
  await program.type('# Site visit\n\nThe **north** wall:\n\n')
  await pastePicture(page, 'green')
  await expect.poll(() => shownPictures(page)).toEqual([120])
  await program.type('\n\nThe south wall, $a^2$:\n\n')
  await pastePicture(page, 'red')
  await expect.poll(() => shownPictures(page)).toEqual([120, 120])
  await page.getByRole('heading', { name: 'Site visit' }).waitFor()

  await program.press('Control+s')
  const text = '# Site visit\n\nThe **north** wall:\n\n![](assets/image.png)\n\nThe south wall, $a^2$:\n\n![](assets/image-1.png)'
  await expect.poll(() => read('case/notes.md')).toBe(text)

  const shell = await program.page('shell')
  await shell.evaluate(path => globalThis.ruVadaze.renameFile(path, 'visit.md'), join(folder, 'case/notes.md'))
  await program.press('Control+End')
  await program.type('!')
  await program.press('Control+s')
  await expect.poll(() => read('case/visit.md')).toBe(`${text}!`)
  expect(pictures('case')).toEqual(['image-1.png', 'image.png'])

  await program.choose('File', 'Save As…')
  await saveTo('new/visit.md')
  await expect.poll(() => pictures('new')).toEqual(['image-1.png', 'image.png'])
  await expect.poll(() => shownPictures(page)).toEqual([120, 120])

  await program.choose('File', 'Export as Word…')
  await saveTo('visit.docx')
  await expect.poll(() => existsSync(join(folder, 'visit.docx'))).toBe(true)
  const { blocks } = await parseDocx(new Uint8Array(readFileSync(join(folder, 'visit.docx'))))
  const kinds = blocks.filter(({ hidden }) => !hidden).map(({ type }) => type)
  expect(kinds).toEqual(['heading', 'paragraph', 'image', 'paragraph', 'paragraph'])

  await program.choose('File', 'Export as PDF…')
  await saveTo('visit.pdf')
  await expect.poll(() => read('visit.pdf').match(/\/Subtype \/Image/g)).toHaveLength(2)
  await page.getByText('“visit.pdf” has been saved in').waitFor()

  await inText(await open('visit.docx'), 'Site visit').waitFor()
  const again = await open('case/visit.md')
  await expect.poll(() => shownPictures(again)).toEqual([120, 120])
  expect(program.output()).toBe('')
})

test('an export has the pictures that stand in the text itself, and tells which others it lacks', async () => {
  const inside = `data:image/png;base64,${readFileSync(join(folder, 'case/assets/image.png'), 'base64')}`
  writeFileSync(join(folder, 'wall.md'), `The wall:\n\n![](img/wall%201.png)\n\n![][inside]\n\n[inside]: ${inside}`)
  const page = await open('wall.md')
  for (const [item, name] of [
    ['Export as Word…', 'wall.docx'],
    ['Export as PDF…', 'wall.pdf'],
  ] as const) {
    await program.choose('File', item)
    await saveTo(name)
    await page
      .getByRole('dialog')
      .getByText(/missing in the new document: img\/wall 1\.png$/)
      .waitFor()
    await program.press('Enter')
  }
  const { blocks } = await parseDocx(new Uint8Array(readFileSync(join(folder, 'wall.docx'))))
  expect(blocks.filter(({ hidden }) => !hidden).map(({ type }) => type)).toEqual(['paragraph', 'image'])
})

test('a table that is wider than the paper is printed with all of its columns', async () => {
  const address = `https://example.pt/${'abcdefghij'.repeat(10)}`
  const head = Array.from({ length: 9 }, (_, number) => `Responsible ${number}`).join('|')
  writeFileSync(join(folder, 'wide.md'), `|${head}|Fee|\n${'|--'.repeat(9)}|--:|\n|${`${address}|words|words|`.repeat(3)}9.876,54|`)
  await open('wide.md')
  await program.choose('File', 'Export as PDF…')
  await saveTo('wide.pdf')
  await expect.poll(() => existsSync(join(folder, 'wide.pdf')) && read('wide.pdf').endsWith('%%EOF\n')).toBe(true)
  const pdf = new Uint8Array(readFileSync(join(folder, 'wide.pdf')))
  expect((await firstPageOf(pdf)).text).toContain('9.876,54')
  // Of 595 points the right margin has 43.
  expect(await rightmostLetterOf(pdf)).toBeLessThan(552)
})

test('boxes and links of the preview work, and the keys still reach the text', async () => {
  const lines = ['[Go](#the-end)', '- [ ] one\n- [x] two', ...Array.from({ length: 200 }, () => 'Some words.'), '## The end']
  writeFileSync(join(folder, 'tasks.md'), lines.join('\n\n'))
  const page = await open('tasks.md')
  const preview = page.locator('.markdown-preview')
  const text = (): Promise<string> => page.locator('.cm-content').innerText()
  await preview.getByRole('checkbox').first().click()
  await expect.poll(text).toContain('- [x] one')
  await program.press('Control+z')
  await expect.poll(text).toContain('- [ ] one')
  await program.press('Control+Shift+z')
  await expect.poll(text).toContain('- [x] one')
  await preview.getByRole('link', { name: 'Go' }).click()
  await expect.poll(() => preview.evaluate(({ scrollTop }) => scrollTop)).toBeGreaterThan(1000)
})

test('links of the preview open the files that they name', async () => {
  mkdirSync(join(folder, 'links'))
  writeFileSync(
    join(folder, 'second one.md'),
    `# Second\n\n${'Some words.\n\n'.repeat(200)}## The part\n\n${'Some words.\n\n'.repeat(200)}`,
  )
  writeFileSync(join(folder, 'links/first.md'), '[see](../second%20one.md#the-part) [gone](gone.docx) [shared](//server/lease.docx)')
  const page = await open('links/first.md')
  const preview = page.locator('.markdown-preview')
  await preview.getByRole('link', { name: 'gone' }).click()
  await program.window.getByText('File not found').waitFor()
  // A key that was pressed before anybody could read the message would not be for it.
  await program.window.getByRole('button', { name: 'OK' }).click()
  await preview.getByRole('link', { name: 'shared' }).click()
  await page.getByText('This link leads to //server/lease.docx.').waitFor()
  await program.press('Escape')
  await preview.getByRole('link', { name: 'see' }).click()
  const shell = await program.page('shell')
  const title = async () => (await shell.evaluate(() => globalThis.ruVadazeTabs.list())).find(({ active }) => active)?.title
  await expect.poll(title).toBe('second one.md')
  const second = (await pageInSight(program.window)).locator('.markdown-preview')
  const isInSight = (): Promise<boolean> =>
    second.getByRole('heading', { name: 'The part' }).evaluate(heading => {
      const [box, screen] = [heading, heading.closest('.markdown-preview')!].map(element => element.getBoundingClientRect())
      return box!.top >= screen!.top && box!.bottom <= screen!.bottom
    })
  await expect.poll(isInSight).toBe(true)

  // Also when it is open already.
  await second.evaluate(element => element.scrollTo(0, 0))
  await expect.poll(isInSight).toBe(false)
  await shell.getByRole('button', { name: 'first.md' }).first().click()
  await preview.getByRole('link', { name: 'see' }).click()
  await expect.poll(isInSight).toBe(true)
})

test('a note becomes a new Word document, whose first save makes a file of the user’s own', async () => {
  writeFileSync(join(folder, 'lease.md'), '# The lease\n\nwords')
  await (await open('lease.md')).getByRole('heading', { name: 'The lease' }).waitFor()
  await program.choose('File', 'Convert and Open in Docs')
  await program.type('About ')
  const docs = await program.page('docs', 2)
  await inText(docs, 'About The lease').waitFor()
  const shell = await program.page('shell')
  const title = async () => (await shell.evaluate(() => globalThis.ruVadazeTabs.list())).at(-1)?.title
  await expect.poll(title).toBe('lease')
  await program.press('Control+s')
  await expect.poll(title).toBe('lease.docx')
})

test('what is looked for in a long note is in sight, in the text and in the preview', async () => {
  const paragraphs = Array.from(
    { length: 400 },
    (_, number) => `${number === 300 ? 'The hidden clause. ' : ''}${'Some words of the lease. '.repeat(20)}`,
  )
  writeFileSync(join(folder, 'long.md'), paragraphs.join('\n\n'))
  const page = await open('long.md')
  await page.getByRole('textbox', { name: 'Text' }).click()
  await program.press('Control+h')
  await program.type('hidden clause')
  const isInSight = (element: Element): boolean => {
    const [box, screen] = [element, element.closest('.cm-scroller, .markdown-preview')!].map(shown => shown.getBoundingClientRect())
    return box!.top >= screen!.top && box!.top + 20 <= screen!.bottom
  }
  await expect.poll(() => page.locator('.cm-searchMatch-selected').evaluate(isInSight)).toBe(true)
  await expect.poll(() => page.locator('.markdown-preview p', { hasText: 'hidden clause' }).evaluate(isInSight)).toBe(true)
  // The rest of it was never near the screen, and is copied all the same.
  await program.press('Escape')
  await page.locator('.markdown-preview').getByText('The hidden clause').click()
  await program.press('Control+a', 'Control+c')
  await expect.poll(() => page.locator('.markdown-preview p').count()).toBe(paragraphs.length)
})

test('bold text is written without the mouse, and the notes below stay in sight', async () => {
  writeFileSync(join(folder, 'call.md'), `Call[^1]\n\n${'Some words.\n\n'.repeat(60)}[^1]: At noon`)
  const page = await open('call.md')
  const source = page.getByRole('textbox', { name: 'Text' })
  await source.click()
  const { keyboard } = program.window
  await keyboard.press('Control+End')
  for (const keys of [' with', 'Control+b', 'the court', 'Control+b', ' today']) {
    await (keys.startsWith('Control') ? keyboard.press(keys) : keyboard.type(keys))
  }
  const notes = page.locator('.markdown-preview .footnotes')
  await notes.locator('strong', { hasText: 'the court' }).waitFor()
  await notes.getByText('today').waitFor()
  // Words in a box without a height are there, but not to be seen.
  await notes.waitFor()
})

test('a picture that is dropped on the preview stands behind that paragraph', async () => {
  writeFileSync(join(folder, 'dropped.md'), '# Photos\n\nThe wall\n\nThe door')
  const page = await open('dropped.md')
  await page.locator('.markdown-preview p', { hasText: 'The wall' }).evaluate(async paragraph => {
    const canvas = new OffscreenCanvas(120, 80)
    canvas.getContext('2d')!.fillRect(0, 0, 120, 80)
    const dataTransfer = new DataTransfer()
    dataTransfer.items.add(new File([await canvas.convertToBlob()], 'photo.png', { type: 'image/png' }))
    paragraph.dispatchEvent(new DragEvent('drop', { dataTransfer, bubbles: true, cancelable: true }))
  })
  await expect.poll(() => shownPictures(page)).toEqual([120])
  const picture = expect.stringMatching(/^!\[\]\(assets.*\)$/)
  expect(await page.locator('.cm-line').allTextContents()).toEqual(['# Photos', '', 'The wall', '', picture, '', 'The door'])
})

test('who writes on while the pictures of a pasted text still come writes behind it', async () => {
  writeFileSync(join(folder, 'pasted.md'), '')
  const page = await open('pasted.md')
  await page.locator('.cm-content').click()
  await page.locator('.cm-content').evaluate(text => {
    const canvas = document.createElement('canvas')
    const picture = `<p><img src="${canvas.toDataURL()}"></p>`
    const clipboardData = new DataTransfer()
    clipboardData.setData('text/html', `<p>North</p>${picture.repeat(2)}<p>South</p>${picture}`)
    text.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }))
    document.execCommand('insertText', false, '!')
  })
  await expect.poll(() => shownPictures(page)).toHaveLength(3)
  const lines = await page.locator('.cm-line').allTextContents()
  const picture = expect.stringMatching(/^!\[\]\(assets\/[^()]*\)$/)
  expect(lines.filter(Boolean)).toEqual(['North', picture, picture, 'South', expect.stringMatching(/^!\[\]\(assets\/[^()]*\)!$/)])
})

test('a damaged picture stays out of the text, and the user is told', async () => {
  writeFileSync(join(folder, 'damaged.md'), 'Photo: ')
  const page = await open('damaged.md')
  await page.locator('.cm-content').evaluate(text => {
    const clipboardData = new DataTransfer()
    clipboardData.items.add(new File(['no picture'], 'photo.png', { type: 'image/png' }))
    text.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }))
  })
  await page.getByText('The picture cannot be read.').waitFor()
  await program.press('Escape')
  expect(await page.locator('.cm-content').innerText()).toBe('Photo: ')
})

test('a hostile text runs nothing, loads nothing and leaves the page usable', async () => {
  const attacks = [
    '<script>ran = 1</script>',
    '<img src="x" onerror="ran = 2">',
    '<svg><animate onbegin="ran = 3" attributeName="x" dur="1s"></svg>',
    '<math><mtext><table><mglyph><style><img src onerror="ran = 4"></style></mglyph></table></mtext></math>',
    '<iframe srcdoc="<script>parent.ran = 5</script>"></iframe>',
    '<details open ontoggle="ran = 6"></details>',
    '<form action="https://x.example"><button>Go</button></form>',
    '[link](javascript:ran=7) <a href="javascript:ran=8">x</a>',
    '<style>* { display: none }</style><div style="position: fixed; inset: 0">cover</div>',
    '![outside](https://x.example/a.png)',
    '<a href="https://x.example/" title="https://bank.pt/"><b title="https://bank.pt/">https://bank.pt/</b></a>',
    // Its notes take a renderer minutes.
    Array.from({ length: 20_000 }, (_, number) => `a^[${number}]`).join('\n\n'),
  ]
  writeFileSync(join(folder, 'calm.md'), attacks.slice(0, -1).join('\n\n'))
  writeFileSync(join(folder, 'busy.md'), attacks.join('\n\n'))

  const calm = await open('calm.md')
  await calm.getByText('cover').waitFor()
  await calm
    .locator('.markdown-preview')
    .getByRole('link', { name: 'x' })
    .click({ force: true, timeout: 1_000 })
    .catch(() => undefined)
  const shown = calm.locator('.markdown-preview')
  expect(await shown.locator('script, iframe, style, form, button, [onerror], [href^="javascript:"], img[src^="http"]').count()).toBe(0)
  expect(await calm.evaluate(() => 'ran' in globalThis)).toBe(false)
  const tips = await shown
    .locator('[href="https://x.example/"], [href="https://x.example/"] [title]')
    .evaluateAll(links => links.map(link => link.getAttribute('title')))
  expect(tips).toEqual(['https://x.example/\nhttps://bank.pt/'])
  await shown.getByText('[link]').click({ trial: true })
  await calm.getByRole('button', { name: 'Bold' }).click()

  const busy = await open('busy.md')
  await expect.poll(() => busy.locator('.cm-content').innerText()).toContain('ran = 1')
  await busy.getByRole('textbox', { name: 'Text' }).click()
  await program.type('still here ')
  await expect.poll(() => busy.locator('.cm-content').innerText()).toContain('still here')
})

test('a text that names pictures of the web asks nobody for them, and neither do the files that it becomes', async () => {
  const asked: string[] = []
  const web = createServer((request, response) => {
    asked.push(request.url!)
    response.end()
  }).listen(0, '127.0.0.1')
  await once(web, 'listening')
  const address = (way: string): string => `http://127.0.0.1:${(web.address() as AddressInfo).port}/${way}?words`
  const ways = [
    `![marked](${address('marked')}) <img src="${address('tag')}" srcset="${address('set')} 2x" alt="tag">`,
    `<img src="//${address('scheme').slice('http://'.length)}"> <input type="image" src="${address('input')}">`,
    `<p style="background: url(${address('style')}); list-style-image: url('${address('list')}')">styled</p>`,
    `<svg width="9" height="9"><image href="${address('svg')}" width="9" height="9"/><use href="${address('use')}#a"/></svg>`,
    `<svg><filter id="f"><feImage href="${address('filter')}"/></filter><rect width="9" height="9" fill="url(${address('fill')}#a)" filter="url(#f)"/></svg>`,
    `<table background="${address('table')}"><tr><td>cell</td></tr></table><object data="${address('object')}"></object>`,
    `<link rel="prefetch" href="${address('prefetch')}"><video poster="${address('poster')}"></video><iframe src="${address('frame')}"></iframe>`,
  ]
  writeFileSync(join(folder, 'web.md'), ['last words', ...ways].join('\n\n'))
  const page = await open('web.md')
  await page.locator('.markdown-preview').getByText('cell').waitFor()
  for (const [item, name] of [
    ['Export as Word…', 'web.docx'],
    ['Export as PDF…', 'web.pdf'],
  ] as const) {
    await program.choose('File', item)
    await saveTo(name)
    await page.getByText(`“${name}” has been saved in`).waitFor()
  }
  const word = ZipArchive.open(readFileSync(join(folder, 'web.docx')))
  for (const { path } of word.entries()) expect(await word.includes(path, '127.0.0.1'), path).toBe(false)
  // The address may stand there for those who cannot see the picture.
  expect(read('web.pdf')).not.toContain('/URI')
  await inText(await open('web.docx'), 'last words').waitFor()
  expect(asked).toEqual([])
  web.close()
})
