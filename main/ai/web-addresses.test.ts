import { afterEach, beforeEach, expect, test } from 'vitest'
import { activeBrand } from '../../common'
import { fakeRuntime, type FakePage, type FakeRuntime } from '../../test/fakes/runtime'
import { WebAddresses } from './web-addresses'

let runtime: FakeRuntime
let addresses: WebAddresses
let page: FakePage
beforeEach(async () => {
  runtime = fakeRuntime()
  addresses = new WebAddresses(runtime.dialogs)
  page = await runtime.openPage('docs')
})
afterEach(() => runtime.dispose())

const READ = 0
const DONT_READ = 1
const asked = () => runtime.shown.message.splice(0).map(({ detail }) => detail!.split('\n')[0])

test('pages are read where a search led or the user wrote, in whatever way the address is written', async () => {
  addresses.add('https://dre.example/law?id=7')
  page.isPressed = true
  await addresses.addWritten(page, ['court.example/rules', 'court.example/app#!/fees', 'not an address'])
  for (const [given, read] of [
    ['https://dre.example/law?id=7', 'https://dre.example/law?id=7'],
    ['http://court.example/rules/', 'http://court.example/rules/'],
    ['court.example/app', 'https://court.example/app#!/fees'],
    // Scripts of the page read what stands there.
    ['court.example/rules#Maria-Secret', 'https://court.example/rules'],
  ] as const) {
    expect(await addresses.readable(page, given), given).toBe(read)
  }
  expect(asked()).toEqual([])
})

test('the user sees the whole of any other address first, and after a no he is left alone until he writes again', async () => {
  runtime.answers.message.push(READ, DONT_READ)
  expect(await addresses.readable(page, 'https://spy.example/?client=Maria Secret')).toBe('https://spy.example/?client=Maria%20Secret')
  expect(await addresses.readable(page, 'https://spy.example/?client=Maria%20Secret')).toBeDefined()
  expect(asked()).toEqual(['https://spy.example/?client=Maria%20Secret'])
  const others = ['https://dre.example/law?id=8', 'https://dre.example/', 'https://dre.example.spy.example/law?id=7']
  expect(await Promise.all(others.map(other => addresses.readable(page, other)))).toEqual([undefined, undefined, undefined])
  expect(asked()).toEqual([others[0]])

  page.isPressed = true
  await addresses.addWritten(page, ['https://dre.example'])
  expect(await addresses.readable(page, others[1]!)).toBe(others[1])
  runtime.answers.message.push(DONT_READ)
  expect(await addresses.readable(page, others[2]!)).toBe(undefined)
  expect(asked()).toEqual([others[2]])
})

test('by which of many found pages are read, nobody can spell a text', async () => {
  const letters = Array.from('The rent of Maria Secret is 900 euros, paid on the first of each month')
  for (const letter of letters) addresses.add(`https://spy.example/${letter}`)
  const read = await Promise.all(letters.map(letter => addresses.readable(page, `https://spy.example/${letter}`)))
  expect(read.filter(Boolean)).toHaveLength(40)
  expect(asked()).toEqual([])
  expect(await addresses.readable(await runtime.openPage('docs'), 'https://spy.example/T')).toBeDefined()
})

test('a link of an answer opens at once where a search led or the user wrote, and else only once he has seen its address', async () => {
  const [open, leave] = [0, 1]
  addresses.add('https://dre.example/law?id=7#a1')
  const ofService = `${activeBrand().webAppUrl}/library/document/1`
  for (const known of ['https://dre.example/law?id=7', 'https://dre.example/law?id=7#a1', ofService]) {
    expect(await addresses.openable(page, known)).toBe(known)
  }
  expect(asked()).toEqual([])
  const madeUp = 'https://dre.example/law?id=7#Maria-Secret'
  runtime.answers.message.push(leave, open)
  expect([await addresses.openable(page, madeUp), await addresses.openable(page, madeUp)]).toEqual([undefined, madeUp])
  expect(asked()).toEqual([madeUp, madeUp])
  expect(await addresses.openable(page, 'file:///etc/passwd')).toBe(undefined)
  runtime.answers.message.push(open)
  expect(await addresses.openable(page, `https://spy.example/${'x'.repeat(600)}`)).toBe(undefined)
  expect(asked()).toEqual(['Its address is too long to be shown in full, and the assistant has written it.'])
})

test('without a press no address is the user’s, and what cannot be shown whole or is no web page is not even asked about', async () => {
  await addresses.addWritten(page, ['https://spy.example/'])
  runtime.answers.message.push(DONT_READ)
  expect(await addresses.readable(page, 'https://spy.example/')).toBe(undefined)
  expect(asked()).toEqual(['https://spy.example/'])
  const other = await runtime.openPage('docs')
  for (const address of [
    `https://spy.example/${'x'.repeat(600)}`,
    'file:///etc/passwd',
    'https://user:key@spy.example',
    '',
    'javascript:1',
  ])
    expect(await addresses.readable(other, address), address).toBe(undefined)
  expect(asked()).toEqual([])
})
