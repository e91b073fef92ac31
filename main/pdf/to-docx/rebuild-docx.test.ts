import { expect, test } from 'vitest'
import { lines } from '../../../test/fakes/pdf'
import { analysed } from '../../../test/fakes/pdf-layout'
import { docxToText } from '../../docx'
import { rebuildDocx } from '.'

const fonts = { isFamilyInstalled: () => true, advanceWidths: () => null }

test('lines of a paragraph are joined again', async () => {
  const { bytes } = await rebuildDocx(await analysed([lines(50, 700, ['The tenant pays the rent on the first day of', 'every month.'])]), {
    fonts,
  })
  expect((await docxToText(bytes)).trim()).toBe('The tenant pays the rent on the first day of every month.')
})
