// A page whose script tells something without end, be it to its console, would keep all others waiting: they share one pipe.

import { ignoreGone, type Session } from '../protocol'

/** Within a second. Pages that work hard tell some hundred things. */
const MOST_TOLD = 3_000
/** So many take as long to read as a short message. */
const CHARACTERS = 20_000
/** Long lines of a console, which no page of ours writes, keep the browser busy: a single one of 10 MB is too much. */
const UNWANTED_CHARACTERS = 2_000
/** How many times slower the page's scripts become, until it is quiet again. */
const SLOWNESS = 50
/** A script that never ends does not hear that it is to be slower. */
const PATIENCE_SECONDS = 3
/**
 * Within a minute; what is many times too much counts as often, since a line of 50 MB keeps all others waiting for half a second. A script
 * whose single lines are too long is quiet for as long as it is slow. Somebody may work in a page that has much to ask again and again, so
 * that does not count.
 */
const MOST_RELAPSES = 3

export function slowFloods(session: Session): void {
  let amount = 0
  let since = 0
  let isSlowed = false
  let relapses = 0
  let slowedAt = -Infinity
  session.told = (length, isWanted) => {
    const now = performance.now()
    if (!isSlowed && now - since > 1_000) [amount, since] = [0, now]
    amount += 1 + length / (isWanted ? CHARACTERS : UNWANTED_CHARACTERS)
    if (isSlowed || amount < MOST_TOLD) return
    if (!isWanted) {
      relapses = (now - slowedAt < 60_000 ? relapses : -1) + Math.floor(amount / MOST_TOLD)
      slowedAt = now
      if (relapses > MOST_RELAPSES) return void session.send('Page.crash').catch(ignoreGone)
    }
    isSlowed = true
    setSlowness(session, SLOWNESS)
    let seconds = 0
    const timer = setInterval(() => {
      const isQuiet = amount < MOST_TOLD / 10
      amount = 0
      if (!isQuiet && ++seconds < PATIENCE_SECONDS) return
      clearInterval(timer)
      isSlowed = false
      if (isQuiet) setSlowness(session, 1)
      else session.send('Page.crash').catch(ignoreGone)
    }, 1_000)
  }
}

function setSlowness(session: Session, rate: number): void {
  session.send('Emulation.setCPUThrottlingRate', { rate }).catch(ignoreGone)
}
