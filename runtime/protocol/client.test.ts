import { PassThrough } from 'node:stream'
import { expect, test } from 'vitest'
import { connect } from './client'

test('long events that nobody listens to are counted for their page, and not read', async () => {
  const input = new PassThrough()
  const page = connect(input, new PassThrough()).child('AB12')
  const told: boolean[] = []
  page.told = (_, isWanted) => void told.push(isWanted)
  const heard = new Promise<string>(resolve => void page.on('Runtime.bindingCalled', ({ payload }) => resolve(payload)))
  const payload = 'a'.repeat(200_000)
  // What is not read need not make sense.
  input.write(`{"method":"Runtime.consoleAPICalled","params":{"args":[${payload}]},"sessionId":"AB12"}\0`)
  input.write(`{"method":"Runtime.bindingCalled","params":{"payload":"${payload}"},"sessionId":"AB12"}\0`)
  expect(await heard).toBe(payload)
  expect(told).toEqual([false, true])
})
