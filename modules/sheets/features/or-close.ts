// What opens only when its cells are read keeps the keyboard until then.

/** Closes it when they cannot be read: all that is typed would wait for it. */
export async function orClose(reading: Promise<void>, close: () => void): Promise<void> {
  try {
    await reading
  } catch (error) {
    close()
    throw error
  }
}
