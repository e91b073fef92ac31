// Times of repeated work, and rows that compare them.

const RUNS = 7

/** The median in milliseconds, after one run that only warms up. */
export async function measure(work: () => Promise<unknown>): Promise<number> {
  await work()
  const times: number[] = []
  for (let run = 0; run < RUNS; run++) {
    const started = performance.now()
    await work()
    times.push(performance.now() - started)
  }
  return times.toSorted((a, b) => a - b)[RUNS >> 1]!
}

/** With a time to compare to, the row shows how many times as long the work took, and the aim. */
export function row(name: string, ms: number, least?: number, aim?: number): void {
  const ratio = least === undefined ? '' : `  ${(ms / least).toFixed(1)} times${aim === undefined ? '' : `, aim ${aim}`}`
  console.log(`  ${name.padEnd(44)}${ms.toFixed(0).padStart(7)} ms${ratio}`)
}
