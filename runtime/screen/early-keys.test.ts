import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { numbersFrom } from '../../test/fakes/random-numbers'
import { PlayedWindow } from '../../test/fakes/typing-user'

beforeEach(() => void vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'performance'] }))
afterEach(() => void vi.useRealTimers())

/** ROUNDS=100000 takes some minutes. */
const ROUNDS = Number(process.env.ROUNDS ?? 1_000)
/** A message between two processes of a busy machine. */
const SLOWEST_MS = 40

/** Answers what each page should have, and what it has. */
async function typeOn(seed: number): Promise<{ meant: string[]; written: string[]; story: string }> {
  const random = numbersFrom(seed)
  const window = new PlayedWindow(random, 1 + random(SLOWEST_MS))
  const meant = ['', '']
  const story: string[] = []
  const pause = (ms: number): Promise<unknown> => vi.advanceTimersByTimeAsync(ms)
  window.pages[0]!.place.isVisible = true
  window.pages[0]!.load()
  void window.keys.lead(() => window.open())
  /** Pages that are open, and the one where he is. */
  const tabs = [1]
  let at = 1
  let given = 1
  const until = performance.now() + 20_000
  for (let step = 0; step < 12; step++) {
    const what = random(10)
    if (what === 0) {
      story.push('open')
      given++
      window.commands.set('Control+N', () => window.open())
      window.press('Control+N')
      at = meant.push('') - 1
      tabs.push(at)
    } else if (what < 3) {
      // His hand goes to the mouse, and he sees that he is where he wanted to be.
      if (what === 2)
        do await pause(300)
        while (window.carriedOut < given && performance.now() < until)
      given++
      const number = (at = tabs[random(tabs.length)]!)
      const go = (): Promise<void> => window.goTo(number)
      story.push(`${what === 1 ? 'go' : 'click'} ${at}`)
      window.commands.set(`Control+${at}`, go)
      if (what === 1) window.press(`Control+${at}`)
      else window.click(go)
    } else if (what === 3) {
      story.push('close')
      given++
      window.commands.set('Control+W', () => window.close())
      window.press('Control+W')
      const index = tabs.indexOf(at)
      if (tabs.length > 1) tabs.splice(index, 1)
      at = tabs[Math.max(0, index - 1)]!
    } else {
      const letter = String.fromCharCode(97 + step)
      story.push(letter)
      meant[at] += letter
      window.press(letter)
    }
    // And back to the keyboard.
    await pause((what === 2 ? 150 : 0) + random(80))
  }
  await pause(20_000)
  // What was typed for a page that the user has left before it came waits for him there.
  for (const number of tabs) {
    window.click(() => window.goTo(number))
    await pause(5_000)
  }
  return { meant, written: window.pages.map(({ text }) => text), story: story.join(' ') }
}

test('each key arrives once, in its order, and where its user was going', async () => {
  for (let seed = 0; seed < ROUNDS; seed++) {
    const { meant, written, story } = await typeOn(seed)
    expect({ seed, story, written }).toEqual({ seed, story, written: meant })
  }
})
