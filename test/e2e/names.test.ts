// What can be used has a name. It is read from the tree that the browser hands to screen readers.

import type { Frame } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { startProgram, type StartedProgram } from '../fakes/program'
import { pageInSight } from '../fakes/steered-browser'
import { testFolder } from '../fakes/test-folder'

const USED =
  'button checkbox combobox dialog grid image link listbox menu menuitem menuitemcheckbox menuitemradio option radio radiogroup searchbox slider spinbutton switch tab tablist textbox toolbar'.split(
    ' ',
  )

let program: StartedProgram

beforeAll(async () => {
  program = await startProgram({ userData: testFolder() })
})

afterAll(() => program?.stop())

async function nameless(page: Frame): Promise<string[]> {
  const reader = await program.window.context().newCDPSession(page)
  const { nodes } = await reader.send('Accessibility.getFullAXTree')
  await reader.detach()
  return nodes.flatMap(({ ignored, role, name }) => (!ignored && USED.includes(role?.value) && !name?.value ? role!.value : []))
}

test('everything that can be used has a name: on the home screen, in the editors, and in what their toolbars open', async () => {
  const home = await program.page('shell')
  expect(await nameless(home)).toEqual([])
  for (const kind of ['docx', 'xlsx', 'pptx', 'md', 'pdf']) {
    await home.getByRole('button', { name: 'Tarvon Office (beta)' }).click()
    await home.getByRole('button', { name: RegExp(`[^/] \\.${kind}$`) }).click()
    const page = await pageInSight(program.window)
    const toolbar = page.getByRole('toolbar').first()
    await toolbar.waitFor()
    const openers = toolbar.locator('button:is([aria-expanded], [aria-pressed])')
    for (const name of await openers.evaluateAll(buttons => buttons.map(button => button.ariaLabel ?? button.textContent))) {
      const opener = toolbar.getByRole('button', { name, exact: true }).first()
      if (!(await opener.isVisible()) || !(await opener.isEnabled())) continue
      await opener.click()
      expect(await nameless(page), `${kind}: ${name}`).toEqual([])
      await program.press('Escape')
    }
  }
})
