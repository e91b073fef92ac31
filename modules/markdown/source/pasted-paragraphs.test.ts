// @vitest-environment happy-dom

import { expect, test } from 'vitest'
import { paragraphsSource } from './pasted-paragraphs'

test('paragraphs that are pasted stay apart, and lists together', () => {
  // In the first case seven innermost pieces, one with a line break in it, make eight lines, as
  // many as the text has without its last break. In the third, three lines face two paragraphs,
  // hence undefined.
  for (const [html, text, source] of [
    [
      '<h2>Rent</h2><p>Due <b>monthly</b>,<br>in advance.</p><p></p><p>By:</p><ol><li><p>Ana</p></li><li>Rui</li></ol><p>No more.</p>',
      'Rent\r\nDue monthly,\r\nin advance.\r\n\r\nBy:\r\n1.\tAna\r\n2.\tRui\r\nNo more.\r\n',
      '## Rent\n\nDue monthly,\nin advance.\n\nBy:\n\n1.\tAna\n2.\tRui\n\nNo more.',
    ],
    ['<p>One alone</p>', 'One alone', undefined],
    // Browsers part them already.
    ['<p>a</p><p>b</p>', 'a\n\nb', undefined],
  ] as const)
    expect(paragraphsSource(html, text), html).toBe(source)
})
