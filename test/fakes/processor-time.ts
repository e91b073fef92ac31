// Time of the processor grows little when others need it, too. Computers differ in it all the same: compare it with that of other work.

import type { Page } from 'playwright-core'

/** The seconds that the program's pages take for this work. */
export async function pageSeconds(window: Page, work: () => Promise<unknown>): Promise<number> {
  const browser = await window.context().browser()!.newBrowserCDPSession()
  const readSeconds = async (): Promise<Map<number, number>> => {
    const { processInfo } = await browser.send('SystemInfo.getProcessInfo')
    return new Map(processInfo.flatMap(({ type, id, cpuTime }) => (type === 'renderer' ? [[id, cpuTime] as const] : [])))
  }
  const before = await readSeconds()
  await work()
  const after = await readSeconds()
  await browser.detach()
  return [...after].reduce((sum, [id, seconds]) => sum + seconds - (before.get(id) ?? 0), 0)
}
