import { expect, test } from 'vitest'
import { KnownFiles, type KnownFile } from './known-files'

test('a slow drive is asked for two files at a time, and a list does not wait for it', async () => {
  const answers = new Map<string, (file: KnownFile | undefined) => void>()
  let latest = 0
  const files = new KnownFiles(
    () => latest++,
    path => new Promise(resolve => void answers.set(path, resolve)),
    20,
  )
  const answer = async (path: string, size?: number): Promise<void> => {
    answers.get(path)!(size === undefined ? undefined : { mtimeMs: 1, sizeBytes: size })
    answers.delete(path)
    await new Promise(resolve => setTimeout(resolve))
  }

  const first = files.examine(['a', 'b', 'c'])
  expect([...answers.keys()]).toEqual(['a', 'b'])
  await answer('a', 7)
  expect([...answers.keys()]).toEqual(['b', 'c'])
  expect(await first).toEqual([{ mtimeMs: 1, sizeBytes: 7 }, undefined, undefined])

  const second = files.examine(['c', 'a'])
  expect([...answers.keys()]).toEqual(['b', 'c'])
  expect(await second).toEqual([undefined, { mtimeMs: 1, sizeBytes: 7 }])
  expect(latest).toBe(0)
  await answer('b')
  await answer('c', 8)
  expect(latest).toBe(1)
  await answer('a')
  expect(latest).toBe(2)
})

test('a short list does not wait for a long one, and a drive that is always slow is not asked for ever', async () => {
  let latest = 0
  const looked: string[] = []
  const look = async (path: string): Promise<KnownFile> => {
    looked.push(path)
    await new Promise(resolve => setTimeout(resolve, 10))
    return { mtimeMs: 1, sizeBytes: 1 }
  }
  const files = new KnownFiles(() => latest++, look, 250)
  const many = Array.from({ length: 100 }, (_, index) => `${index}`)
  const long = files.examine(many)
  expect(await files.examine(['99', 'short'])).not.toContain(undefined)
  expect(await long).toContain(undefined)
  await expect.poll(() => latest).toBe(1)
  expect(looked).toHaveLength(101)
  expect(await files.examine(many)).not.toContain(undefined)
  await expect.poll(() => looked.length).toBe(201)
  await new Promise(resolve => setTimeout(resolve, 20))
  expect(latest).toBe(1)
})

test('whoever opens a file does not fill the program with questions to a drive that has gone', async () => {
  const asked: string[] = []
  const look = (path: string): Promise<KnownFile | undefined> => {
    asked.push(path)
    return path.startsWith('/gone/') ? new Promise(() => undefined) : Promise.resolve({ mtimeMs: 1, sizeBytes: 1, id: path.slice(-1) })
  }
  const files = new KnownFiles(undefined, look, 20)
  expect(await files.findSame('/link-1', ['/2', '/1'])).toBe('/1')
  expect(await files.findSame('/3', ['/2', '/1'])).toBe(undefined)
  const gone = ['/gone/1', '/gone/2', '/gone/3', '/gone/4']
  for (let time = 0; time < 4; time++) expect(await files.findSame('/link-1', gone)).toBe(undefined)
  expect(asked.filter(path => gone.includes(path))).toHaveLength(2)
})

test('a new file is not taken for one that had its number before, also while nobody can look', async () => {
  const ids: Record<string, string> = { '/saved': '1' }
  const look = async (path: string): Promise<KnownFile | undefined> =>
    path.startsWith('/gone/') ? new Promise(() => undefined) : { mtimeMs: 1, sizeBytes: 1, id: ids[path]! }
  const files = new KnownFiles(undefined, look, 20)
  await files.examine(['/saved'])
  Object.assign(ids, { '/saved': '2', '/new': '1' })
  expect(await files.findSame('/new', ['/gone/1', '/gone/2', '/saved'])).toBe(undefined)
})
