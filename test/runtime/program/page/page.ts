document.querySelector('h1')!.textContent = new URLSearchParams(location.search).get('name')

addEventListener('load', () => bridge.tell('test:loaded'))

const dark = matchMedia('(prefers-color-scheme: dark)')
const tellScheme = (): void => bridge.tell('test:scheme', dark.matches ? 'dark' : 'light')
dark.addEventListener('change', tellScheme)
tellScheme()
