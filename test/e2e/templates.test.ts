// The user's own Word templates in the real program: made of a document, edited in a tab of their own, and the beginning of new documents.

import { afterAll, beforeAll, expect, test } from 'vitest'
import { inText } from '../fakes/document-text'
import { startSignedIn, type SignedInProgram } from '../fakes/signed-in-program'

/**
 * Stays undefined when the start fails, which is why stopping it is optional while the test
 * asserts that it is there.
 */
let signedIn: SignedInProgram | undefined
beforeAll(async () => void (signedIn = await startSignedIn()))
afterAll(() => signedIn?.stop())

test('a document becomes a template, which is edited and begins every new document', async () => {
  const { program, home } = signedIn!
  await program.press('Control+n')
  const first = await program.page('docs')
  await first.locator('.ProseMirror').click()
  await program.type('The tenant pays the rent.')

  await program.choose('File', 'Save as Template…')
  await program.type('Our lease')
  await program.press('Enter')
  // The menu belongs to the template and is opened from the first document's page, so it works
  // only while that page is the one in front.
  const choose = async (item: string): Promise<void> => {
    await first.getByRole('button', { name: 'Actions for “Our lease”' }).click()
    await first.getByText(item).click()
  }
  await choose('Begin every new document with it')
  await first.getByText('Default', { exact: true }).waitFor()
  // Begins to listen before the template is edited and is awaited only after the save, since it
  // settles with the first change that is told. Awaiting it here would hang, as nothing has been
  // saved yet.
  const told = first.evaluate(() => new Promise(resolve => void globalThis.desktopApi.onFileTemplatesChanged(resolve)))
  await choose('Edit the template')

  const template = await program.page('docs', 2)
  await inText(template, 'The tenant pays the rent.').click()
  await program.press('End')
  await program.type(' In advance.')
  await program.press('Control+s')
  expect(await told).toBe('record')
  await home.getByRole('button', { name: 'Our lease.docx', exact: true }).first().waitFor()

  await program.press('Control+n')
  const blank = await program.page('docs', 3)
  // Only the template has the added words, not the document it was made of, so this text shows
  // that the new document began with the saved template.
  await inText(blank, 'The tenant pays the rent. In advance.').waitFor()
  await home.getByRole('button', { name: 'Untitled Document', exact: true }).first().waitFor()

  await program.choose('File', 'New from Template…')
  await program.press('Enter')
  // The cursor goes behind the template's text first, so that the typed words continue it.
  await program.press('Control+End')
  await program.type(' Each month.')
  await inText(await program.page('docs', 4), 'The tenant pays the rent. In advance. Each month.').waitFor()
  await program.save()
  const recent = await first.evaluate(() => globalThis.desktopApi.recentFiles())
  // The list must hold exactly these two names in this order, although four docs pages were
  // opened. Only the last piece of each path is compared, because the folders differ from run to
  // run.
  expect(recent.map(path => path.split('/').at(-1))).toEqual(['Our lease.docx', 'The tenant pays the rent.docx'])
})
