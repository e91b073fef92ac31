/*
 * Sends words through `contentOf` and back through `runsOf`: names that every object inherits and
 * control characters must both survive.
 */
import { expect, test } from 'vitest'
import { testDocument } from '../../../test/fakes/docs-document'
import { contentOf, runsOf } from './runs'

test('the words of a run come back as they were, whatever they are', async () => {
  const { schema } = await testDocument()
  for (const text of ['constructor', 'one\ttwo\nthree\fvalueOf\vtoString'])
    expect(runsOf(contentOf([{ text }], schema))).toEqual([{ text }])
})
