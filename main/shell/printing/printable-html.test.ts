import { expect, test } from 'vitest'
import { buildPrintableHtml, sanitizePrintableBody } from './printable-html'

test('only structure and text survive', () => {
  for (const [given, kept] of [
    ['<p class="a" onclick="x()">Hi <!-- no --><span style="color:red">there</span></p><script>x()</script>', '<p>Hi there</p>'],
    ['<form><p>gone</p></form><template><p>gone</p></template><svg><text>gone</text></svg>', ''],
    ['<table><tr><td colspan="2"><a href="https://a.example">A</a></td></tr></table>', '<table><tbody><tr><td>A</td></tr></tbody></table>'],
    ['<div>One</div><div>Two</div>', '<div>One</div><div>Two</div>'],
    // The content of this element is text; without it around, the text would turn into a script.
    ['<xmp><script>x()</script></xmp>', '&lt;script&gt;x()&lt;/script&gt;'],
    ['<P>1 &lt; 2 &amp; 3', '<p>1 &lt; 2 &amp; 3</p>'],
  ] as const)
    expect(sanitizePrintableBody(given), given).toBe(kept)
})

test('a title that holds markup shows as it was written', () => {
  const page = buildPrintableHtml('a < b & c</title><script>', '<p>x</p>')
  expect(page).toContain('<title>a &lt; b &amp; c&lt;/title&gt;&lt;script&gt;</title>')
  expect(page).toContain('<body><p>x</p></body>')
})
