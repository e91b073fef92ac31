import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { numbersFrom } from '../../test/fakes/random-numbers'
import { PlayedWindow } from '../../test/fakes/typing-user'

beforeEach(() => void vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'performance'] }))
afterEach(() => void vi.useRealTimers())

/** ROUNDS=100000 takes some minutes. SEEDS=7,12 plays those again. */
const { ROUNDS = 1_000, SEEDS } = process.env
/** A message between two processes of a busy machine. */
const SLOWEST_MS = 120

interface Played {
  /** What each page and each dialog has. */
  pages: string[]
  names: string[]
}

/** Answers what should have been written, and what was. */
async function typeOn(seed: number): Promise<{ meant: Played; written: Played; story: string }> {
  const random = numbersFrom(seed)
  const window = new PlayedWindow(random, 1 + random(SLOWEST_MS))
  const meant: Played = { pages: ['', ''], names: [] }
  const story: string[] = []
  const pause = (ms: number): Promise<unknown> => vi.advanceTimersByTimeAsync(ms)
  window.pages[0]!.place.isVisible = true
  window.pages[0]!.load()
  void window.keys.lead(() => window.open())
  /** Pages that are open, and the one where he is. */
  const tabs = [1]
  let at = 1
  let given = 1
  const until = performance.now() + 60_000

  const give = (chord: string, run: () => Promise<unknown>, kind: 'leads' | 'asks' = 'leads'): void => {
    given++
    window.commands.set(chord, { kind, run })
    window.press(chord)
  }
  /** He sees that he is where he wanted to be. */
  const look = async (isSeen = () => window.carriedOut >= given): Promise<void> => {
    do await pause(300)
    while (!isSeen() && performance.now() < until)
  }
  const isThere = (): boolean =>
    window.carriedOut >= given && window.pages[at]?.text === meant.pages[at] && window.keyboard === window.pages[at]
  const name = async (): Promise<void> => {
    const letters = ['x', 'y', 'z'].slice(0, 1 + random(3))
    meant.names.push(letters.join(''))
    for (const key of [...letters, 'Enter']) {
      await pause(1 + random(80))
      window.press(key)
    }
  }
  const steps: Record<string, () => void | Promise<void>> = {
    open: () => {
      give('Control+N', () => window.open())
      tabs.push((at = meant.pages.push('') - 1))
    },
    'see another open': async () => {
      await look(isThere)
      given++
      window.pages[at]!.open()
      tabs.push((at = meant.pages.push('') - 1))
    },
    'open by name': async () => {
      give('Control+O', () => window.askName().then(() => window.open()))
      given++
      await name()
      tabs.push((at = meant.pages.push('') - 1))
    },
    'save as': async () => {
      give('Control+S', () => window.askName(), 'asks')
      await name()
    },
    stay: async () => {
      give('Control+Q', () => window.stay())
      await name()
    },
    'ask for what does not come': async () => {
      let isRefused = (): void => undefined
      const refusal = new Promise<void>(resolve => (isRefused = resolve))
      give('Control+R', () => window.waitFor(refusal))
      // For nobody.
      for (let letter = random(4); letter > 0; letter--) {
        await pause(1 + random(80))
        window.press('?')
      }
      await pause(1 + random(3))
      isRefused()
      await look()
    },
    'ask for what fails': async () => {
      let hasFailed = (): void => undefined
      const failure = new Promise<void>(resolve => (hasFailed = resolve))
      give('Control+E', () => failure.then(() => window.explain()))
      for (let letter = random(4); letter > 0; letter--) {
        await pause(1 + random(80))
        window.press('?')
      }
      // The message waits for his first rest.
      await pause(1_000)
      hasFailed()
      await look(() => window.hasMessage)
      await pause(1_000)
      window.press('Enter')
    },
    'look into a menu': async () => {
      give('F10', () => window.enterMenu())
      for (const key of ['?', 'Escape']) {
        await pause(1 + random(80))
        window.press(key)
      }
    },
    'see a message': async () => {
      await look(isThere)
      window.notify()
    },
    'save as by a menu': async () => {
      await look(isThere)
      given++
      window.choose(() => window.askName())
      await name()
    },
    'save as, and again': async () => {
      give('Control+P', () => window.askName().then(() => window.askName()), 'asks')
      await name()
      given++
      while ((window.names.length < meant.names.length || !window.hasDialog) && performance.now() < until) await pause(10)
      await name()
    },
    go: () => {
      const number = (at = tabs[random(tabs.length)]!)
      give(`Control+${number}`, () => window.goTo(number))
    },
    click: async () => {
      await look()
      const number = (at = tabs[random(tabs.length)]!)
      given++
      window.click(() => window.goTo(number))
      // And back to the keyboard.
      await pause(150)
    },
    'click back': async () => {
      await look(isThere)
      window.keys.focus(window.pages[0]!.live)
      await pause(1 + random(80))
      window.pages[at]!.click()
    },
    'close unseen': async () => {
      await look()
      const others = tabs.filter(tab => tab !== at)
      const number = others[random(others.length || 1)]
      if (number === undefined) return
      tabs.splice(tabs.indexOf(number), 1)
      const before = window.carriedOut
      window.click(() => window.closeUnseen(number))
      await look(() => window.pages[number]!.isDestroyed && window.carriedOut > before)
      given = window.carriedOut
    },
    'walk to the tabs': async () => {
      window.press('Tab')
      await pause(1 + random(80))
      for (let letter = random(3); letter > 0; letter--) {
        meant.pages[0] += String(letter)
        window.press(String(letter))
        await pause(1 + random(80))
      }
      const number = at
      give(`Escape to ${number}`, () => window.goTo(number))
    },
    close: () => {
      give('Control+W', () => window.close())
      const index = tabs.indexOf(at)
      if (tabs.length > 1) tabs.splice(index, 1)
      at = tabs[Math.max(0, index - 1)]!
    },
  }
  const commands = Object.keys(steps)
  for (let step = 0; step < 12; step++) {
    const command = commands[random(2 * commands.length)]
    if (command) {
      await steps[command]!()
      story.push(`${command} ${at}`)
    } else {
      const letter = String.fromCharCode(97 + step)
      story.push(letter)
      meant.pages[at] += letter
      window.press(letter)
    }
    await pause(1 + random(80))
  }
  await pause(60_000)
  // What was typed for a page that the user has left before it came waits for him there.
  for (const number of tabs) {
    window.click(() => window.goTo(number))
    await pause(5_000)
  }
  return { meant, written: { pages: window.pages.map(({ text }) => text), names: window.names }, story: story.join(' ') }
}

test('each key arrives once, in its order, and where its user was going', async () => {
  for (const seed of SEEDS?.split(',').map(Number) ?? Array(Number(ROUNDS)).keys()) {
    const { meant, written, story } = await typeOn(seed)
    expect({ seed, story, ...written }).toEqual({ seed, story, ...meant })
  }
})

test('an accent that never gets its letter holds up nobody who closes its page', async () => {
  const window = new PlayedWindow(() => 0, 1)
  void window.keys.lead(() => window.open())
  await vi.advanceTimersByTimeAsync(1_000)
  const page = window.pages[1]!
  window.keys.kept(page.live, { accent: '´', place: 'BracketRight' }, performance.now())
  expect(window.keys.hasKeysFor(page.live)).toBe(false)
})

/** The user is in the last of so many pages, which are all there. */
async function openPages(number: number): Promise<PlayedWindow> {
  const window = new PlayedWindow(() => 0, 1)
  window.pages[0]!.place.isVisible = true
  window.pages[0]!.load()
  for (let page = 0; page < number; page++) {
    void window.keys.lead(() => window.open())
    await vi.advanceTimersByTimeAsync(1_000)
  }
  return window
}

test.each(['leads', 'willAsk'] as const)('a page that loads anew after it has told of a command (%s) gets its keys', async told => {
  const { keys, pages } = await openPages(1)
  const { live } = pages[1]!
  keys[told](live, performance.now())
  expect(keys.isAwaited(live)).toBe(false)
  keys.renewed(live)
  expect(keys.isAwaited(live)).toBe(true)
})

test('a page out of sight that has the keyboard gets no keys', async () => {
  const { keys, pages } = await openPages(2)
  keys.gained(pages[1]!.live)
  await vi.advanceTimersByTimeAsync(1_000)
  expect(keys.isAwaited(pages[2]!.live)).toBe(true)
})

test('whoever waits for a page that loads stays there when another one takes the keyboard', async () => {
  const { keys, pages } = await openPages(1)
  const { live } = pages[1]!
  pages[1]!.takesKeys = false
  keys.gained(pages[0]!.live)
  await vi.advanceTimersByTimeAsync(1_000)
  pages[1]!.takesKeys = true
  expect(keys.isAwaited(live)).toBe(true)
})

test('a page that comes when its user has given the next command gets nothing that he types then', async () => {
  const window = await openPages(1)
  let end = (): void => undefined
  void window.keys.lead(() => window.open())
  void window.keys.lead(() => new Promise<void>(resolve => (end = resolve)))
  await vi.advanceTimersByTimeAsync(1_000)
  expect(window.pages[2]!.takesKeys).toBe(true)
  expect(window.keys.isAwaited(window.pages[2]!.live)).toBe(false)
  end()
})

test('a command of a menu that nobody carries out gives the keyboard back', async () => {
  const window = await openPages(1)
  window.chooseUnknown()
  await vi.advanceTimersByTimeAsync(1_000)
  expect(window.keyboard).toBe(undefined)
  await vi.advanceTimersByTimeAsync(2_000)
  expect(window.keyboard).toBe(window.pages[1])
})

test('a command waits for its turn where the page is there', async () => {
  const window = await openPages(1)
  await vi.advanceTimersByTimeAsync(5_000)
  window.giveKeyboard(undefined)
  window.press('Control+W')
  await vi.advanceTimersByTimeAsync(1_000)
  expect(window.waysOut).toEqual([])
})
