/*
 * Lets three overlapping openings in one `ServiceDesk` finish out of order and checks which of
 * them are placed behind. `bringing` starts an opening at once and returns `come`, which delivers
 * its result later, so the test alone decides the order.
 */
import { expect, test } from 'vitest'
import type { Page, Runtime } from '../../../runtime/types'
import { fakeServiceShell } from '../../../test/fakes/service-desk'
import type { CloudOpenResult } from '../records/cloud-documents'
import type { LegalService } from '../service'
import { ServiceDesk } from './surroundings'

test('of the documents that are on their way only the one that was asked for last comes to the front', async () => {
  const opened: [path: string, isBehind?: boolean][] = []
  const shell = {
    ...fakeServiceShell(),
    // `push` returns the new length, which is never 0 here, so the desk takes the document as
    // shown.
    openPath: async (path: string, place?: { isBehind: boolean }) => !!opened.push([path, place?.isBehind]),
  }
  const desk = new ServiceDesk({} as Runtime, {} as LegalService, shell)
  const bringing = (): { come: (result: CloudOpenResult) => Promise<unknown> } => {
    let setHere: (result: CloudOpenResult) => void
    const isHere = new Promise<CloudOpenResult>(resolve => (setHere = resolve))
    const shown = desk.openWhenHere({} as Page, () => isHere)
    return { come: result => (setHere(result), shown) }
  }
  const [first, second, third] = [bringing(), bringing(), bringing()]
  await first.come({ status: 'opened', localPath: 'first' })
  // The third was the last one asked for. Its cancellation clears the desk's mark, so the second,
  // though asked for earlier, no longer counts as overtaken and comes to the front.
  await third.come({ status: 'canceled' })
  await second.come({ status: 'opened', localPath: 'second' })
  expect(opened).toEqual([
    ['first', true],
    ['second', false],
  ])
})
