// What a page can do through its bridge, and what it cannot do at all.

import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Frame, Page as FrameDocument } from 'playwright-core'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import type { AppWindow, Channel, ContextMenuRequest, Page } from '../../runtime'
import { boxOf } from '../fakes/box-of'
import { type TestScreen, startScreen, testPage } from './harness'

/**
 * All tests use the same window and its page, one after the other. What a test leaves in that page
 * stays for the next one until the page is loaded again.
 */
let running: TestScreen
let window: AppWindow
let around: FrameDocument
let frame: Frame
/** What each test makes of the requests and messages of its page. */
let answerAsked: (given: unknown) => unknown
let hearTold: (from: Page) => void

beforeAll(async () => {
  running = await startScreen()
  // The channels are bound once, to functions that read the variables at each call. A test changes
  // what happens by a plain assignment and has nothing to unbind.
  running.screen.channels.answer({ 'test:ask': (_, given) => answerAsked(given) })
  running.screen.channels.listen({ 'test:tell': from => hearTold(from) })
  ;({ window, document: around, frame } = await running.open())
})

afterAll(() => running.end())

/** What steers the page from outside learns later of its new document than the program does. */
async function reload(): Promise<void> {
  // Marks the global object of the old document. A new document has a new one without the mark, so
  // the wait below ends only when the steering side has reached it, and no later `evaluate` runs
  // in the old document.
  await frame.evaluate(() => void ((globalThis as { isOld?: boolean }).isOld = true))
  await window.page.reload()
  await frame.waitForFunction(() => !('isOld' in globalThis))
}

test('requests carry plain data and bytes of every size both ways, and failures their message', async () => {
  answerAsked = given => {
    if (given === 'fail') throw new Error('this is why')
    return { given, large: new Uint8Array(3_000_000).fill(7), small: new Uint8Array([1, 2]) }
  }
  const answer = await frame.evaluate(async () => {
    const bytes = new Uint8Array(2_000_000).fill(5)
    // JSON would turn the undefined in the list into null; here it has to come back as undefined.
    // Bytes lie at different depths of the value, in a list and under a name, and have to return
    // to their places.
    const { given, large, small } = (await bridge.ask('test:ask', { list: [undefined, bytes, 'ж\u2028"'], few: new Uint8Array([9]) })) as {
      given: { list: [undefined, Uint8Array, string]; few: Uint8Array }
      large: Uint8Array
      small: Uint8Array
    }
    // Sums show content as well as length: 3,000,000 times 7 is 21,000,000 from the program, and
    // 2,000,000 times 5 is 10,000,000 there and back.
    const sum = (list: Uint8Array): number => list.reduce((total, byte) => total + byte, 0)
    return [sum(large), [...small], given.list[0] === undefined, sum(given.list[1]), given.list[2], [...given.few]]
  })
  expect(answer).toEqual([21_000_000, [1, 2], true, 10_000_000, 'ж\u2028"', [9]])
  // Answers the message with which a request fails in the page. 'other:ask' is refused by name, as
  // it is not among the channels that `testPage` lists.
  const failure = (channel: string, value: string) =>
    frame.evaluate(([name, given]) => bridge.ask(name!, given).catch((error: Error) => error.message), [channel, value])
  expect(await failure('test:ask', 'fail')).toBe('this is why')
  expect(await failure('other:ask', '')).toContain('may not use "other:ask"')
})

test('events reach the page in their order, also when one waits for its bytes', async () => {
  // Not awaited yet, because it ends only with the third event. The page tells the program when it
  // listens, since an event pushed earlier could be missed.
  const heard = frame.evaluate(
    () =>
      new Promise(resolve => {
        const sizes: number[] = []
        bridge.listen('test:event', payload => {
          sizes.push((payload as Uint8Array).length)
          if (sizes.length === 3) resolve(sizes)
        })
        bridge.tell('test:tell')
      }),
  )
  // The executor runs at once, so `hearTold` is set before the message of the page can arrive.
  await new Promise<void>(resolve => (hearTold = () => resolve()))
  // The small event stands between two large ones, so it would come first if it did not wait for
  // the bytes of the one before.
  for (const size of [1_000_000, 10, 500_000]) window.page.push('test:event', new Uint8Array(size))
  expect(await heard).toEqual([1_000_000, 10, 500_000])
})

test('a page is asked, and one that does not answer, or has gone, is not waited for', async () => {
  const question = 'test:question' as Channel<(number: number) => number>
  // Sees the answer of the page before the program gets it. What it throws becomes the failure of
  // `ask`, as with 'two' below.
  const check = (answer: unknown): number => {
    if (typeof answer !== 'number') throw new Error('no number')
    return answer
  }
  const ask = (number: number, patienceMs?: number) => window.page.ask(question, { check, patienceMs }, number)
  // Nobody in the page answers this channel yet. That gives undefined, not an error.
  expect(await ask(1)).toBe(undefined)
  await frame.evaluate(() =>
    bridge.answer('test:question', number => {
      if (number === 2) return 'two'
      if (number === 3) throw new Error('no idea')
      return number === 4 ? new Promise(() => undefined) : 10
    }),
  )
  expect(await ask(1)).toBe(10)
  await expect(ask(2)).rejects.toThrow('no number')
  await expect(ask(3)).rejects.toThrow('no idea')
  // The page never settles its answer to 4. Ten milliseconds of patience end the first wait; the
  // second, given none, has to end when its document goes away.
  expect(await ask(4, 10)).toBe(undefined)
  const forEver = ask(4)
  await reload()
  expect(await forEver).toBe(undefined)
})

test('a page that is given the keyboard before it has loaded has it then', async () => {
  await frame.locator('textarea').focus()
  const view = window.addView(testPage({ kind: 'late' }))
  view.setBounds({ x: 0, y: 0, width: 400, height: 300 })
  view.show()
  view.focus()
  const late = await running.frameOf('late')
  // Adds each key to the title of the page, which starts as 'Test page', so the title tells which
  // keys have reached this document.
  await late.evaluate(() => document.addEventListener('keydown', ({ key }) => (document.title += key)))
  await expect.poll(() => late.evaluate(() => document.hasFocus())).toBe(true)
  await around.keyboard.press('k')
  // While the page still keeps its keys, this one comes by way of the main process.
  await expect.poll(() => late.title()).toBe('Test pagek')
  view.close()
})

test('a page out of sight does not keep the keyboard that it takes', async () => {
  // Both views lie at the same place and are given the keyboard in turn, so the second has it when
  // the first is hidden.
  const [hidden, shown] = ['hidden', 'shown'].map(kind => {
    const view = window.addView(testPage({ kind }))
    view.setBounds({ x: 0, y: 0, width: 400, height: 300 })
    view.show()
    view.focus()
    return view
  })
  hidden!.hide()
  const [behind, front] = [await running.frameOf('hidden'), await running.frameOf('shown')]
  await front.locator('textarea').fill('')
  await expect.poll(() => front.locator('textarea').inputValue()).toBe('')
  // The hidden page focuses its own field, and this ends only when the field has lost the focus
  // again. The listener has to be there before `focus()`, or the blur could be missed.
  await behind.locator('textarea').evaluate(async field => {
    const isLost = new Promise(done => {
      field.addEventListener('blur', done, { once: true })
    })
    field.focus()
    await isLost
  })
  await expect.poll(() => front.evaluate(() => document.hasFocus())).toBe(true)
  // Pressed without naming a page, so it goes wherever the keyboard is: to the page in sight.
  await around.keyboard.press('k')
  await expect.poll(() => front.locator('textarea').inputValue()).toBe('k')
  for (const view of [hidden, shown]) view!.close()
})

test('large bytes reach every document that a page loads', async () => {
  answerAsked = bytes => bytes
  // One success would say nothing about the documents that follow in the same page, so several are
  // loaded in a row.
  for (let load = 0; load < 5; load++) {
    await reload()
    const length = await frame.evaluate(async () => ((await bridge.ask('test:ask', new Uint8Array(100_000))) as Uint8Array).length)
    expect(length).toBe(100_000)
  }
})

test('a text crosses both ways that is too long for the browser', async () => {
  answerAsked = given => [given, new Uint8Array([1])]
  const [length, bytes] = await frame.evaluate(async () => {
    // Two characters 16,000,000 times make a length of 32,000,000. As JSON in UTF-8 the escaped
    // quote and the Cyrillic letter take two bytes each, which makes 64,000,000 bytes. The single
    // byte beside the text has to arrive as well.
    const [text, few] = (await bridge.ask('test:ask', '"ж'.repeat(16_000_000))) as [string, Uint8Array]
    return [text.length, few.length]
  })
  expect([length, bytes]).toEqual([32_000_000, 1])
})

test('bytes still cross when the socket is refused', async () => {
  answerAsked = bytes => bytes
  const view = window.addView(testPage({ kind: 'nosocket' }))
  const refusing = await running.frameOf('nosocket')
  const length = await refusing.evaluate(async () => {
    const Real = WebSocket
    // A function that returns an object when called with `new` hands that object to the caller.
    // The bridge thus gets a real socket, but for an address with an x at its end. The replacement
    // has to be in place before the first bytes are sent.
    Object.assign(globalThis, {
      WebSocket: function (address: string) {
        return new Real(`${address}x`)
      },
    })
    // Counts only the bytes that are 1, so zeros in a block of the right length would not pass.
    return ((await bridge.ask('test:ask', new Uint8Array(300_000).fill(1))) as Uint8Array).filter(byte => byte === 1).length
  })
  expect(length).toBe(300_000)
  view.close()
})

test('a document inside the page has no bridge and is not heard', async () => {
  const heard: number[] = []
  hearTold = from => void heard.push(from.id)
  const found = await frame.evaluate(async () => {
    const inner = document.createElement('iframe')
    document.body.append(inner)
    // Looks for the names in the fresh inner document. The last two checks look for `tellMain` and
    // `pageStart` in the page's own global, where its scripts must not find them either.
    const names = ['bridge', 'tellMain', 'hearMain', 'pageStart'].map(name => name in inner.contentWindow!)
    inner.remove()
    bridge.tell('test:tell')
    return [...names, 'tellMain' in globalThis, 'pageStart' in globalThis]
  })
  expect(found).toEqual([false, false, false, false, false, false])
  // The page itself has told once, so its id has to stand here exactly once.
  await expect.poll(() => heard).toEqual([window.page.id])
})

test('a page has no network but its own files, the fonts and the schemes that the program serves', async () => {
  // The picture is as wide as the number in its address, and 5 high only if the handler was given
  // the page that asked. So [7, 5] shows that both arrived. For 8 a million spaces are added,
  // which tests a large body.
  running.screen.schemes.serve('picture', async ({ pathname }, page) => ({
    status: 200,
    headers: { 'Content-Type': 'image/svg+xml' },
    body: Buffer.from(
      `<svg xmlns="http://www.w3.org/2000/svg" width="${pathname}" height="${page.id === window.page.id ? 5 : 0}"/>${' '.repeat(Number(pathname) > 7 ? 1_000_000 : 0)}`,
    ),
  }))
  // Undefined means that there is no such font: 'Other' ends in 404, while 'MS Gothic' gets its
  // bytes.
  running.screen.schemes.serveFonts(async ({ pathname }, page) =>
    pathname.endsWith('Gothic') ? Buffer.from(`font for ${page.id === window.page.id}`) : undefined,
  )
  // The policy is sent with the document.
  await reload()
  const found = await frame.evaluate(async () => {
    // A picture that does not load gives 'failed' instead of rejecting, so one refusal does not
    // end the whole list of checks.
    const size = (source: string) =>
      new Promise(resolve => {
        const picture = new Image()
        picture.onload = () => resolve([picture.naturalWidth, picture.naturalHeight])
        picture.onerror = () => resolve('failed')
        picture.src = source
      })
    // 'failed' means that no answer came at all, 404 that one came without a file.
    const status = (address: string) =>
      fetch(address).then(
        answer => answer.status,
        () => 'failed',
      )
    // In `..%2f` the slash is encoded, so the browser does not resolve the way up and sends the
    // address as it stands. The bridge does lie at both of those places in the resources, and
    // still the answer has to be 404.
    return [
      await size('picture:7'),
      await size('picture:8'),
      await size('https://outside.example/x.png'),
      await status('https://outside.example/'),
      await status('http://127.0.0.1:1/'),
      await status('/index.html'),
      await fetch('/large.txt').then(async answer => [answer.headers.get('cache-control'), (await answer.text()).length]),
      await fetch('/fonts/own.ttf').then(answer => answer.text()),
      await fetch('/fonts/installed/MS%20Gothic').then(answer => answer.text()),
      await status('/fonts/installed/Other'),
      await status('/none.js'),
      await status('/..%2f..%2fbridge%2fbridge.js'),
      await status('/fonts/..%2fbridge%2fbridge.js'),
    ]
  })
  expect(found).toEqual([
    [7, 5],
    [8, 5],
    'failed',
    'failed',
    'failed',
    200,
    ['no-store', 1_000_000],
    'font',
    'font for true',
    404,
    404,
    404,
    404,
  ])
})

test('a page that wants to go elsewhere stays, and the program hears where', async () => {
  const left: unknown[] = []
  const stop = running.screen.guards.leaving.listen(({ page, url, isNewWindow }) => left.push([page.id, url, isNewWindow]))
  await frame.getByText('nowhere').click()
  // One after the other: each press allows one address, whichever the program hears first.
  for (const [link, ...address] of [
    ['outside', 'https://outside.example/here', false],
    ['outside, in a new window', 'https://outside.example/there', true],
    ['mail', 'mailto:somebody@outside.example', false],
  ] as const) {
    await frame.getByText(link, { exact: true }).click()
    // Takes the addresses out of the list as it compares them, so each link starts with an empty
    // one.
    await expect.poll(() => left.splice(0)).toEqual([[window.page.id, ...address]])
  }
  stop()
  // The new heading marks this document: had a link loaded the page again, the text would be gone.
  // The three addresses all stay within the page's own origin.
  await frame.evaluate(() => {
    document.querySelector('h1')!.textContent = 'not saved'
    for (const address of ['', '?', 'page.js'])
      document.querySelector('h1')!.append(Object.assign(document.createElement('a'), { href: address }))
  })
  // These links have no text and so no area to press, which is why the event is sent to them
  // directly.
  for (const link of await frame.locator('h1 a').all()) await link.dispatchEvent('click')
  // A load would take a moment to begin, and a check made at once would miss it.
  await frame.evaluate(() => new Promise(resolve => setTimeout(resolve, 100)))
  expect(await frame.locator('h1').innerText()).toBe('not saved')
  expect(around.context().pages()).toHaveLength(1)
})

test('a script reaches no address by itself: each press of a key or button allows one', async () => {
  const left: string[] = []
  const stop = running.screen.guards.leaving.listen(({ url }) => left.push(url))
  // The spy still calls the real `takePress`. It only shows how many of the attempts the program
  // has dealt with.
  const asked = vi.spyOn(window.page, 'takePress')
  const leaveAs = async (name: string) => {
    asked.mockClear()
    await frame.evaluate(told => {
      // The address with the given name is tried first and others follow at once. If only that
      // name is heard, one press has allowed one address.
      open(`https://outside.example/${told}`)
      open(`https://outside.example/more`)
      for (const link of document.querySelectorAll('a')) link.click()
    }, name)
    // Else the next press would allow one of these that is late: all but the link without an address.
    await expect.poll(() => asked.mock.settledResults.filter(({ type }) => type === 'fulfilled')).toHaveLength(5)
  }
  // Nothing has been pressed yet, so 'unasked' must not turn up in `left`, where the first entry
  // has to be 'pressed'.
  await leaveAs('unasked')
  await frame.locator('textarea').click()
  await leaveAs('pressed')
  await expect.poll(() => left).toEqual(['https://outside.example/pressed'])
  await around.keyboard.press('a')
  await leaveAs('typed')
  await expect.poll(() => left).toEqual(['https://outside.example/pressed', 'https://outside.example/typed'])
  // The page is shared with the tests that follow, so its own method is put back.
  asked.mockRestore()
  stop()
})

test('no document of a page can call other browsers, which would pass its policy by', async () => {
  const found = await frame.evaluate(async () => {
    const nested = document.createElement('iframe')
    document.body.append(nested)
    // Each document has a global object of its own, so the names are looked up in the page and in
    // a fresh frame inside it.
    const names = [globalThis, nested.contentWindow!].flatMap(scope =>
      Object.getOwnPropertyNames(scope).filter(name => name.includes('RTC')),
    )
    // Listens before the nested document is loaded, so that its message cannot be missed.
    const heard = new Promise(resolve => addEventListener('message', ({ data }) => resolve(data)))
    // Sandbox flags hold for documents loaded after they are set, hence before `srcdoc`. Scripts
    // may run, but the frame gets an origin of its own. Its script sends back the type of
    // `RTCPeerConnection`, which has to be 'undefined'.
    nested.sandbox.add('allow-scripts')
    nested.srcdoc = `<script src="${location.origin}/nested.js"></script>`
    return [names, await heard]
  })
  expect(found).toEqual([[], 'undefined'])
  // In a process of its own it would now and then run before it has lost them.
  const [nested] = frame.childFrames()
  // The browser gives a frame a session of its own only if it runs in a process of its own. The
  // refusal therefore shows that the nested frame shares that of its parent.
  await expect(around.context().newCDPSession(nested!)).rejects.toThrow('part of the parent frame')
  await frame.locator('iframe').evaluate(element => element.remove())
})

test('a right click tells where it was and what can be done there', async () => {
  const asked: ContextMenuRequest[] = []
  running.screen.guards.contextMenu.listen(request => asked.push(request))
  const view = window.addView(testPage({ kind: 'clicked' }))
  view.setBounds({ x: 100, y: 50, width: 700, height: 500 })
  view.show()
  const field = (await running.frameOf('clicked')).locator('textarea')
  await field.focus()
  await field.evaluate((area: HTMLTextAreaElement) => area.setSelectionRange(0, 4))
  const place = await boxOf(field)
  await around.mouse.click(place.x + 15, place.y + 10, { button: 'right' })
  await expect.poll(() => asked).toHaveLength(1)
  // The place is compared apart from the rest, because it may hold fractions. It counts from the
  // corner of the window, as the mouse does, although the view begins at 100, 50. 'Some' is the
  // selection from 0 to 4.
  const [{ page, x, y, ...rest }] = asked as [ContextMenuRequest]
  expect([page.id, Math.round(x), Math.round(y)]).toEqual([view.id, Math.round(place.x + 15), Math.round(place.y + 10)])
  expect(rest).toEqual({ isEditable: true, selectedText: 'Some', canCut: true, canCopy: true, canPaste: true })
  view.close()
})

test('what others have copied reaches a page only when the user pastes', async () => {
  // The click comes first, so that a missing user action cannot be the reason for the refusal.
  await frame.locator('textarea').click()
  const read = () => navigator.clipboard.readText().catch((error: Error) => error.name)
  expect(await frame.evaluate(read)).toBe('NotAllowedError')
})

test('only the browser knows where a picked file lies', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'runtime-file-'))
  const path = join(folder, 'Договор № 1.txt')
  writeFileSync(path, 'x')
  await frame.evaluate(() => document.body.insertAdjacentHTML('beforeend', '<input type="file">'))
  const browser = await around.context().newCDPSession(frame)
  // The protocol names the input by an object id, so it is looked up first. Files set this way
  // keep their path, as picked ones do.
  const { result } = await browser.send('Runtime.evaluate', { expression: 'document.querySelector("input")' })
  await browser.send('DOM.setFileInputFiles', { files: [path], objectId: result.objectId })
  // Asks about the picked file and about one that a script has made, which lies nowhere on the
  // disk. The Cyrillic letters, the spaces and the sign in the name have to come back unchanged.
  const paths = await frame.evaluate(() =>
    Promise.all([document.querySelector('input')!.files![0]!, new File([], 'made')].map(file => bridge.pathOf(file))),
  )
  expect(paths).toEqual([path, ''])
  rmSync(folder, { recursive: true })
})

test('the keyboard moves between pages with blur and focus, and editing commands go to the page that has it', async () => {
  const view = window.addView(testPage({ kind: 'second' }))
  view.setBounds({ x: 0, y: 300, width: 900, height: 300 })
  view.show()
  const second = await running.frameOf('second')
  const watch = (target: Frame) =>
    target.evaluate(() => {
      // The same array is held by the listeners and by the global, from which `seen` reads it in a
      // later call.
      const seen = ((globalThis as { seen?: string[] }).seen = [] as string[])
      for (const name of ['focus', 'blur']) addEventListener(name, () => void seen.push(name))
    })
  const seen = (target: Frame) => target.evaluate(() => (globalThis as { seen?: string[] }).seen)
  window.page.focus()
  await expect.poll(() => frame.evaluate(() => document.hasFocus())).toBe(true)
  // Watching begins only when the first page has the keyboard, or its first focus event would
  // stand in the list too.
  await Promise.all([watch(frame), watch(second)])
  view.focus()
  await expect.poll(async () => [await seen(frame), await seen(second)]).toEqual([['blur'], ['focus']])
  expect(running.screen.pageWithKeyboard(window).id).toBe(view.id)
  window.page.focus()
  await expect
    .poll(async () => [await seen(frame), await seen(second)])
    .toEqual([
      ['blur', 'focus'],
      ['focus', 'blur'],
    ])

  const field = second.locator('textarea')
  await field.click()
  await expect.poll(() => running.screen.pageWithKeyboard(window).id).toBe(view.id)
  // The first paste replaces the selected 'Some text' with itself, the second adds it once more.
  // Nothing is awaited between the commands, so they have to be carried out in the order given.
  // Undo then takes back the last paste alone.
  view.run('selectAll')
  view.run('copy')
  view.run('paste')
  view.run('paste')
  await expect.poll(() => field.inputValue()).toBe('Some textSome text')
  view.run('undo')
  await expect.poll(() => field.inputValue()).toBe('Some text')
  view.close()
})

test('a click into another page keeps the keyboard there, also when a command has just given it to the first', async () => {
  const view = window.addView(testPage({ kind: 'clicked-next' }))
  view.setBounds({ x: 0, y: 300, width: 900, height: 300 })
  view.show()
  const field = (await running.frameOf('clicked-next')).locator('textarea')
  const { x, y } = await boxOf(field)
  // About every second time it went back a moment later.
  for (let round = 0; round < 5; round++) {
    window.page.focus()
    // Polls every 5 ms so that the click follows close upon the command, which is the moment in
    // question.
    await expect.poll(() => frame.evaluate(() => document.hasFocus()), { interval: 5 }).toBe(true)
    await around.mouse.click(x + 5, y + 5)
    await expect.poll(() => field.evaluate(() => document.hasFocus()), { interval: 5 }).toBe(true)
    // The keyboard could still be taken back a little later, so the check is made again after a
    // pause.
    await new Promise(resolve => setTimeout(resolve, 200))
    expect(await field.evaluate(() => document.hasFocus())).toBe(true)
  }
  view.close()
})

test('whoever writes in a page is known to do so, until he gives a command or goes elsewhere', async () => {
  const field = frame.locator('textarea')
  // Letters, Space and Enter count as writing, and Control+a ends it. The last row turns it on
  // again, so that the click below has something to end.
  for (const [keys, isWriting] of [
    [['a'], true],
    [['b', 'Space'], true],
    [['Control+a'], false],
    [['c', 'Enter'], true],
  ] as const) {
    await field.focus()
    for (const key of keys) await around.keyboard.press(key)
    await expect.poll(() => window.page.isWrittenIn, { message: keys.join() }).toBe(isWriting)
  }
  await field.click()
  await expect.poll(() => window.page.isWrittenIn).toBe(false)
})

test('a page that closes while it gets an editing command holds up no other page', async () => {
  // The browser forgets the keys of some of them, as the moment is.
  for (const kind of ['closing-a', 'closing-b', 'closing-c', 'closing-d', 'closing-e']) {
    const view = window.addView(testPage({ kind }))
    view.show()
    await running.frameOf(kind)
    view.focus()
    await expect.poll(() => running.screen.pageWithKeyboard(window).id).toBe(view.id)
    view.run('undo')
    // Lets the command set out, but hardly gives it time to finish, so that the page closes in the
    // middle of it.
    await new Promise(resolve => setTimeout(resolve, 1))
    view.close()
  }
  const field = frame.locator('textarea')
  await field.fill('Rent')
  window.page.run('selectAll')
  // 'Rent' has four characters, so a selection of four shows that the command for this page got
  // through.
  await expect.poll(() => field.evaluate((element: HTMLTextAreaElement) => element.selectionEnd - element.selectionStart)).toBe(4)
})

test('a page that hangs holds up no editing command of another, and its own never get there', async () => {
  const view = window.addView(testPage({ kind: 'hanging' }))
  view.show()
  const hanging = await running.frameOf('hanging')
  view.focus()
  await expect.poll(() => running.screen.pageWithKeyboard(window).id).toBe(view.id)
  // Blocks the page for three seconds and is not awaited, so that all that follows happens
  // meanwhile. `hangs` turns false when it is over.
  const isFree = hanging.evaluate(() => {
    const end = Date.now() + 3000
    while (Date.now() < end);
  })
  let hangs = true
  void isFree.then(() => (hangs = false))
  // The page cannot carry these out while it hangs. They are the commands that must not reach
  // another page later.
  for (let count = 0; count < 3; count++) view.run('cut')
  view.hide()
  window.page.focus()
  await expect.poll(() => running.screen.pageWithKeyboard(window).id).toBe(window.page.id)
  const field = frame.locator('textarea')
  await field.fill('Rent')
  window.page.run('selectAll')
  await expect.poll(() => field.evaluate((element: HTMLTextAreaElement) => element.selectionEnd - element.selectionStart)).toBe(4)
  // The page still hangs here, so the selection above was made during the wait and not after it.
  expect(hangs).toBe(true)
  await isFree
  window.page.run('copy')
  await expect.poll(() => running.screen.pageWithKeyboard(window).id).toBe(window.page.id)
  // All of the text is selected. Had one of the three cuts gone to the page that now has the
  // keyboard, 'Rent' would be missing.
  expect(await field.inputValue()).toBe('Rent')
  view.close()
})

test('shortcuts of the menus come from every page, old or new', async () => {
  const pressed: string[] = []
  running.screen.shortcutPressed.listen(({ shortcut }) => pressed.push(shortcut))
  running.screen.setShortcuts({ 'Control+Shift+S': false })
  await frame.locator('textarea').press('Control+Shift+S')
  // This page is added after the shortcuts were set, while the window's own page was there before.
  const view = window.addView(testPage({ kind: 'late' }))
  view.show()
  await (await running.frameOf('late')).locator('textarea').press('Control+Shift+S')
  await expect.poll(() => pressed).toEqual(['Control+Shift+S', 'Control+Shift+S'])
  view.close()
})

test('of pages that come into sight at once the last loads first', async () => {
  const kinds = ['one', 'two', 'three', 'last']
  const views = kinds.map(kind => window.addView(testPage({ kind })))
  for (const [index, view] of views.entries()) {
    // Only the last view stays in sight. For the first one the index is -1, which gives undefined,
    // and nothing is hidden.
    views[index - 1]?.hide()
    view.show()
    // Each is told by itself, and none later than the machine must.
    await new Promise(resolve => setImmediate(resolve))
  }
  const frames = await Promise.all(kinds.map(kind => running.frameOf(kind)))
  // The time at which each document began, comparable between pages. The first is left out, as it
  // may already be loading when the last one comes.
  const [, two, three, last] = await Promise.all(frames.map(found => found.evaluate(() => performance.timeOrigin)))
  expect(last).toBeLessThan(Math.min(two!, three!))
  for (const view of views) view.close()
})

test('pages hold their own storage, and a closed page is gone', async () => {
  // Two pages of one kind that are open at the same time must not see each other's storage.
  const views = [1, 2].map(() => window.addView(testPage({ kind: 'stored' })))
  const frames = await Promise.all([1, 2].map(number => running.frameOf('stored', number)))
  await frames[0]!.evaluate(() => localStorage.setItem('name', 'first'))
  expect(await frames[1]!.evaluate(() => localStorage.getItem('name'))).toBeNull()
  let ended = 0
  for (const view of views) {
    view.destroyed.listen(() => ended++)
    view.close()
    // Closing again and pushing to a closed page must have no effect: `ended` is 2 for two views,
    // not 4.
    view.close()
    view.push('test:event')
  }
  expect([ended, views.map(view => view.isDestroyed), window.views().length]).toEqual([2, [true, true], 0])
  expect(running.screen.windows.page(views[0]!.id)).toBeUndefined()
  // With both closed, a new page of the kind finds what the first of them has stored.
  window.addView(testPage({ kind: 'stored' }))
  // The page closed last may still be seen for a moment.
  const stored = async () => (await running.frameOf('stored')).evaluate(() => localStorage.getItem('name')).catch(() => undefined)
  await expect.poll(stored).toBe('first')
})

// The last one: whoever steers the window from outside takes all of it for crashed.
test('a page whose script talks without end keeps no other waiting, and ends', async () => {
  const view = window.addView(testPage({ kind: 'talking' }))
  view.show()
  const talking = await running.frameOf('talking')
  // Listens before the script starts, so that the end of the page cannot be missed.
  const crashed = new Promise<void>(resolve => void view.crashed.listen(resolve))
  answerAsked = given => given
  // The loop never ends, so this is not awaited, and the error that comes when the page dies is
  // dropped.
  talking.evaluate(`for (const much = 'a'.repeat(100_000); ; ) console.log(much)`).catch(() => undefined)
  const answers = await frame.evaluate(async () => {
    let count = 0
    // Each question waits for the answer to the one before, so the count tells how often the
    // program answered this page in 2.5 seconds.
    for (const end = performance.now() + 2_500; performance.now() < end; count++) await bridge.ask('test:ask', 1)
    return count
  })
  expect(answers).toBeGreaterThan(5)
  // The talking page has to be ended as well; if it were not, the test would wait here until its
  // time is up.
  await crashed
})
