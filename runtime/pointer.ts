// Where the pointer was pressed last, for menus that open there. Each page sees only presses on itself and tells them to the frame
// document around it.

interface Press {
  pressedAt: [x: number, y: number]
}

/** In every page. */
export function tellPresses(page: Window): void {
  page.addEventListener(
    'pointerdown',
    ({ clientX, clientY }) => page.parent.postMessage({ pressedAt: [clientX, clientY] } satisfies Press, '*'),
    { capture: true, passive: true },
  )
}

/** In the frame document; answers a function that tells the place in its own pixels. */
export function watchPresses(): () => { x: number; y: number } {
  let last = { x: 0, y: 0 }
  window.addEventListener('pointerdown', ({ clientX, clientY }) => (last = { x: clientX, y: clientY }), { capture: true, passive: true })
  window.addEventListener('message', ({ source, data }: MessageEvent<Press | undefined>) => {
    const frame = [...document.querySelectorAll('iframe')].find(({ contentWindow }) => contentWindow === source)
    const [x, y] = data?.pressedAt ?? []
    if (!frame || typeof x !== 'number' || typeof y !== 'number') return
    const { left, top } = frame.getBoundingClientRect()
    const zoom = Number(frame.style.zoom) || 1
    last = { x: left + x * zoom, y: top + y * zoom }
  })
  return () => last
}
