// The assistant works on a presentation: the user looks on, sees what has changed, and can take it back as one.

import { afterAll, beforeAll, expect, test } from 'vitest'
import type { FakeProvider } from '../fakes/ai-provider'
import { startAssisted, type AssistedProgram } from '../fakes/assisted-program'
import { boxOf } from '../fakes/box-of'
import { pptxBytes, shapeXml } from '../fakes/pptx'
import type { StartedProgram } from '../fakes/program'

let assisted: AssistedProgram
let provider: FakeProvider
let program: StartedProgram

beforeAll(async () => {
  assisted = await startAssisted(
    'pitch.pptx',
    await pptxBytes({ slides: [shapeXml({ id: 2, placeholder: 'type="title"', text: '<a:p><a:r><a:t>Pitch</a:t></a:r></a:p>' })] }),
  )
  ;({ provider, program } = assisted)
})

afterAll(() => assisted?.end())

test('an answer makes slides while the user looks on, and is undone as a whole', async () => {
  const page = await program.page('slides')
  const words = (text: string) => [{ runs: [{ text, sizePt: 40 }] }]
  const make = (text: string) => ({
    id: text,
    name: 'make_slide',
    input: { page: { elements: [{ type: 'text', x: 100, y: 100, w: 900, h: 200, paragraphs: words(text) }] } },
  })
  await page.getByRole('button', { name: 'Assistant' }).click()
  provider.sayInTurn({ toolCalls: [make('Where we stand'), make('What it costs')] }, { text: ['Two slides are ready.'] })
  await assisted.ask(page, 'Make two slides')
  await page.getByText('Changed 2 slides').waitFor()
  await page.getByText('Slide 3 of 3').waitFor()
  await expect.poll(async () => (await page.locator('.slide-canvas text').allTextContents()).join(' ')).toContain('What it costs')
  const [slide, drawing] = [
    page.locator('.changed-slides .ui-thumbnail').first(),
    page.locator('.changed-slides .ui-thumbnail svg').first(),
  ]
  const part = async (): Promise<number> => (await boxOf(drawing)).width / (await boxOf(slide)).width
  await expect.poll(part).toBeGreaterThan(0.9)

  // The toolbar takes it back as one too.
  await page.getByRole('button', { name: 'Undo', exact: true }).click()
  await page.getByText('This answer is undone.').waitFor()
  await page.getByText('Slide 1 of 1').waitFor()
  await page.getByRole('button', { name: 'Redo', exact: true }).click()
  await page.getByRole('button', { name: 'Undo this answer' }).waitFor()

  // Words that are still on their way would go as well.
  await page.locator('.slide-canvas text').first().click()
  await page.locator('.slide-caret').waitFor({ state: 'attached' })
  await page.getByRole('button', { name: 'Undo this answer' }).evaluate((button: HTMLElement) => {
    document.execCommand('insertText', false, 'Later')
    button.click()
  })
  await page.getByRole('dialog').getByRole('button', { name: 'Cancel' }).click()

  // An answer that goes on leaves the deck to the assistant, until the user stops it.
  provider.say({ toolCalls: [make('More')] }, { paceMs: 100 })
  await assisted.ask(page, 'Make many slides')
  await page.getByText('The assistant is changing the deck').waitFor()
  await page.getByRole('button', { name: 'New slide', exact: true }).click()
  await page.getByText('Not possible: The assistant is changing the deck').waitFor()
  await page.getByRole('status').getByRole('button', { name: 'Stop' }).click()
  await page.getByText('You stopped this answer.').waitFor()
  await page.getByText('Not possible: The assistant is changing the deck').waitFor({ state: 'detached' })

  // Later work would go as well.
  await page.getByRole('button', { name: 'Undo this answer' }).first().click()
  await page.getByRole('dialog').getByRole('button', { name: 'Undo this answer' }).click()
  await page.getByText('This answer is undone.').waitFor()
  await page.getByText('Slide 1 of 1').waitFor()

  // An answer that was taken back stays so when other work has come in its place.
  provider.sayInTurn({ toolCalls: [make('Another')] }, { text: ['There it is.'] })
  await assisted.ask(page, 'One more')
  const last = page.locator('.changed-slides').last()
  await page.getByText('There it is.').waitFor()
  await page.getByRole('button', { name: 'Undo', exact: true }).click()
  await last.getByText('This answer is undone.').waitFor()
  await page.getByRole('button', { name: 'New slide', exact: true }).click()
  await page.getByText('Slide 2 of 2').waitFor()
  await last.getByText('This answer is undone.').waitFor()
  await page.getByRole('button', { name: 'Undo', exact: true }).click()
  await page.getByText('Slide 1 of 1').waitFor()
})

test('the assistant knows and changes what charts and tables hold', async () => {
  const page = await program.page('slides')
  const call = (name: string, input: object) => ({ id: name, name, input })
  const target = { slide: 's_1' }
  const offset = { x: 0, y: 0, cx: 4e6, cy: 3e6 }
  const chart = { op: 'addChart', target, offset, kind: 'bar', categories: ['2025'], series: [{ name: 'Fees', values: [1] }] }
  const table = { op: 'addTable', target, offset, rows: 1, cols: 1 }
  const notes = { op: 'setNotes', target, text: 'Name the cap' }
  const [chartName, tableName] = ['e_3', 'e_4']
  const cell = { op: 'setTableCell', target: { ...target, el: tableName }, row: 0, col: 0, paragraphs: [{ runs: [{ text: 'Costs' }] }] }
  provider.sayInTurn(
    { toolCalls: [call('edit_slides', { ops: [chart, table, notes] }), call('edit_slides', { ops: [cell] })] },
    { toolCalls: [call('edit_chart', { slide: 's_1', el: chartName, patch: { title: 'Fees by year' } })] },
    { toolCalls: [call('edit_table_style', { slide: 's_1', el: tableName, styleName: 'zebraBlue' })] },
    { toolCalls: [call('insert_web_image', { slide: 's_1', url: 'https://a.example/?told=secret', box: offset })] },
    { toolCalls: [call('read_slides', { from: 1 })] },
    { text: ['All is there.'] },
  )
  await assisted.ask(page, 'Show our fees')
  await page.getByText('All is there.').waitFor()
  const heard = JSON.stringify(provider.server.requests.at(-1)!.body).replaceAll('\\', '')
  expect(heard).toContain('"title":"Fees by year","categories":["2025"],"series":[{"name":"Fees","values":[1]}]')
  expect(heard).toContain('"place":"title"')
  expect(heard).toContain('"cells":[{"row":0,"col":0,"text":"Costs"}]')
  expect(heard).toContain('There is no picture at this address')
  expect(heard).toContain('"count":1,"size"')
})

test('what the user writes after the assistant has read a slide is not replaced by what stood there', async () => {
  const page = await program.page('slides')
  const call = (name: string, input: object) => ({ id: name, name, input })
  const edit = (text: string) => {
    const paragraphs = [{ runs: [{ text }] }]
    return call('edit_slides', { ops: [{ op: 'setTableCell', target: { slide: 's_1', el: 'e_4' }, row: 0, col: 0, paragraphs }] })
  }
  provider.sayInTurn({ toolCalls: [call('read_slides', { from: 1 })] }, { toolCalls: [edit('Silva')] }, { text: ['A name.'] })
  await assisted.ask(page, 'Who pays?')
  await page.getByText('A name.').waitFor()
  const { x, y, width, height } = await boxOf(page.locator('.slide-canvas [data-text] text', { hasText: 'Silva' }))
  await program.window.mouse.click(x + width - 1, y + height / 2)
  await page.locator('.slide-caret').waitFor({ state: 'attached' })
  await program.press('End')
  await program.type('/Costa')
  await program.press('Escape')
  provider.sayInTurn(
    { toolCalls: [edit('Mr Silva')] },
    { toolCalls: [call('read_slides', { from: 1 })] },
    { toolCalls: [edit('Both:Silva/Costa')] },
    { text: ['It is better now.'] },
  )
  await assisted.ask(page, 'Say it better')
  await page.getByText('It is better now.').waitFor()
  const heard = JSON.stringify(provider.server.requests.at(-1)!.body)
  expect(heard).toContain('the user has worked on slide s_1 since you read it')
  expect(heard).toContain('Silva/Costa')
  await page.locator('.slide-canvas [data-text] text', { hasText: 'Both:Silva/Costa' }).waitFor()
})

test('what is drawn in a show stays on its slide if the user wants it', async () => {
  const page = await program.page('slides')
  const { keyboard, mouse } = program.window
  const count = () => page.locator('.slide-canvas [data-node]').count()
  const before = await count()
  await keyboard.press('F5')
  await page.locator('.slide-show .painted-slide svg').waitFor()
  await keyboard.press('p')
  await mouse.move(300, 300)
  await mouse.down()
  await mouse.move(500, 400, { steps: 8 })
  await mouse.up()
  await keyboard.press('Escape')
  await page.getByRole('dialog').getByRole('button', { name: 'Keep' }).click()
  await expect.poll(count).toBe(before + 1)
})

test('a deck of another shape gets slides of that shape, and the model hears numbers as the user counts', async () => {
  const page = await program.page('slides')
  const call = (name: string, input: object) => ({ id: name, name, input })
  const circle = { elements: [{ type: 'shape', shape: 'ellipse', x: 100, y: 100, w: 300, h: 300, fill: '#C00000' }] }
  provider.sayInTurn(
    { toolCalls: [call('edit_slides', { ops: [{ op: 'setSlideSize', cx: 9144000, cy: 6858000 }] })] },
    {
      toolCalls: [
        call('make_slide', { page: circle, number: 2 }),
        call('edit_slides', { ops: [{ op: 'deleteElement', target: { slide: 2, el: 'x' } }] }),
        // It would take a picture that other programs fetch from any address.
        call('edit_slides', { ops: [{ op: 'pasteElements', target: { slide: 1 }, items: [] }] }),
      ],
    },
    { toolCalls: [call('read_slides', { from: 2 })] },
    { text: ['It is round.'] },
  )
  await assisted.ask(page, 'Make it 4:3')
  await page.getByText('It is round.').waitFor()
  const { messages } = provider.server.requests.at(-1)!.body as { messages: { role: string; content: string }[] }
  const [, , refused, foreign, read] = messages
    .slice(messages.findLastIndex(({ role }) => role === 'user'))
    .flatMap(({ role, content }) => (role === 'tool' ? content : []))
  expect(refused).toContain('on slide 2')
  expect(foreign).toContain('"pasteElements" is none of these operations')
  expect(messages[0]!.content).toContain('| Both:Silva/Costa |\nSpeaker notes: Name the cap')
  expect(messages[0]!.content).toMatch(/Slide 1 of \d+ is shown, with the id s_1/)
  const [slide] = (JSON.parse(read!) as { slides: { elements: { box: { cx: number; cy: number } }[] }[] }).slides
  const { cx, cy } = slide!.elements[0]!.box
  expect(cx / cy).toBeCloseTo(1, 2)

  provider.sayInTurn({ toolCalls: [call('edit_slides', { ops: [{ op: 'duplicateSlide', target: { slide: 2 } }] })] }, { text: ['Copied.'] })
  await assisted.ask(page, 'Copy the circle')
  await page.getByText('Copied.').waitFor()
  await expect.poll(() => page.locator('.changed-slides').last().locator('.ui-thumbnail').count()).toBe(1)
})

test('a new slide has a title and points where its layout has them, and an unknown layout is refused with those that there are', async () => {
  const page = await program.page('slides')
  const call = (input: object) => ({ id: 'a', name: 'add_slide', input })
  const slides = () => page.getByText(/^Slide \d+ of \d+$/).textContent()
  const before = await slides()
  provider.sayInTurn(
    { toolCalls: [call({ title: 'Risks', layout: 'Agenda' })] },
    { toolCalls: [call({ title: 'Risks', text: '- The lease ends\n\t- in 2027\n- A claim', number: 1 }), call({ title: 'Fees' })] },
    { toolCalls: [{ id: 'r', name: 'read_slides', input: { from: 1 } }] },
    { text: ['Two more.'] },
  )
  await assisted.ask(page, 'Add the risks and our fees')
  await page.getByText('Two more.').waitFor()
  const { messages } = provider.server.requests.at(-1)!.body as { messages: { role: string; content: string }[] }
  const [refused, , withRoom, read] = messages
    .slice(messages.findLastIndex(({ role }) => role === 'user'))
    .flatMap(({ role, content }) => (role === 'tool' ? content : []))
  expect(refused).toContain('there is no layout "Agenda". There are: ')
  expect(refused).toContain('Title and Content')
  expect(withRoom).toContain('"slide":')
  const told = JSON.parse(read!) as { slides: { elements: { place?: string; text?: string; levels?: number[] }[] }[] }
  expect(told.slides[0]!.elements).toMatchObject([
    { place: 'title', text: 'Risks' },
    { place: 'body', text: 'The lease ends\nin 2027\nA claim', levels: [0, 1, 0] },
  ])
  expect(told.slides.at(-1)!.elements).toMatchObject([{ place: 'title', text: 'Fees' }])
  await page.getByRole('button', { name: 'Undo', exact: true }).click()
  await expect.poll(async () => (await slides())?.split(' of ')[1]).toBe(before?.split(' of ')[1])

  // The empty slide with which a deck begins gives way.
  const count = Number(before!.split(' of ')[1])
  const ops = [
    { op: 'addBlankSlide', target: { slide: count } },
    ...Array.from({ length: count }, () => ({ op: 'deleteSlide', target: { slide: 1 } })),
  ]
  provider.sayInTurn(
    // It has to look again at what the user has undone.
    { toolCalls: [{ id: 'r', name: 'read_slides', input: { from: 1 } }] },
    { toolCalls: [{ id: 'e', name: 'edit_slides', input: { ops } }] },
    { toolCalls: [call({ title: 'Our pitch' })] },
    { text: ['It begins anew.'] },
  )
  await assisted.ask(page, 'Begin anew')
  await page.getByText('It begins anew.').waitFor()
  expect(await slides()).toBe('Slide 1 of 1')
})
