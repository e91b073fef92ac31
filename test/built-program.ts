// The program is built once for all tests that start it. Afterwards they tell what held its main process up for longest.

import { buildIfStale } from '../tools/prepare.mjs'
import { watchHeldUp } from './fakes/held-up'

const MOST_TOLD = 10

export function setup(): () => void {
  buildIfStale()
  const end = watchHeldUp()
  return () => {
    const told = end().slice(0, MOST_TOLD)
    if (told.length > 0)
      console.log(`The main process was busy at most for ${told.map(({ request, ms }) => `${ms} ms (${request})`).join(', ')}`)
  }
}
