// @vitest-environment happy-dom

import { expect, test } from 'vitest'
import { blocksSource } from './pasted-blocks'

/**
 * A list item as a word processor writes it: a plain paragraph whose style names the list and the
 * level, with the marker as text in a span of its own. The level has to decide the nesting, since
 * "·" and "o" both become "-" in the source. Another list name begins a list of its own, as "l1"
 * does with "4.".
 */
const officeItem = (list: string, level: number, marker: string, text: string): string =>
  `<p style='mso-list:${list} level${level} lfo1'><span style='mso-list:Ignore'>${marker}<span>&nbsp; </span></span>${text}</p>`

// Each pair is pasted HTML and the source expected from it; undefined means that no source is
// made, as for one plain paragraph or for lines laid out as code. Inner lists stand four spaces
// further in, and numbers go on from the given start: 3, then 4. The bold "(c)" between letters
// stays a tag, because stars between a letter and a bracket would not open bold text. Signs are
// escaped only where they could be read as markup, so "a_b*" stays as it is. A picture with its
// own bytes is kept, one from an address is dropped.
test('what is pasted keeps its headings, paragraphs, lists and tables, in their order', () => {
  for (const [html, source] of [
    [
      '<h2>Rent</h2><p>Due <b>monthly</b>,<br>in advance.</p><p></p><p>By:</p><ol><li><p>Ana</p></li><li>Rui</li></ol><p>No more.</p>',
      '## Rent\n\nDue **monthly**,  \nin advance.\n\nBy:\n\n1. Ana\n2. Rui\n\nNo more.',
    ],
    [
      '<p>Fees:</p><table><tr><td><p>Ana</p></td><td>10</td></tr><tr><td>Rui</td><td>20</td></tr></table><p>Paid.</p>',
      'Fees:\n\n| Ana | 10 |\n| --- | --- |\n| Rui | 20 |\n\nPaid.',
    ],
    // What is struck out must not count again.
    [
      '<h1><b>Notice</b></h1><p><b>Aos </b><strong>dois</strong><i> dias</i> <s>úteis</s>, n.<sup>o</sup>\u00a05, <a href="https://dre.pt">ver</a> <a href="mailto:a@b.pt">a@b.pt</a></p>',
      '# Notice\n\n**Aos dois** *dias* ~~úteis~~, n.<sup>o</sup>\u00a05, [ver](https://dre.pt) a@b.pt',
    ],
    ['<p><span style="font-weight:700;font-style:italic">a</span>b<b>(c)</b>d</p><p> </p><p>e<b> </b>f</p>', '***a***b<b>(c)</b>d\n\ne f'],
    // Lists inside of lists, as web pages and as word processors write them.
    ['<ol start="3"><li>a<ul><li>b</li></ul></li><li>c</li></ol>', '3. a\n    - b\n4. c'],
    ['<ol><li value="3">a</li><ol><li>b<p>more</p></li></ol></ol>', '3. a\n    1. b\n\n        more'],
    // Further in than the first level, a list would be code.
    ['<p>Buy:</p><ul><ul><li>a</li><ul><li>b</li></ul></ul><li>c</li></ul>', 'Buy:\n\n- a\n    - b\n- c'],
    ['<p>Buy:</p><ul><li><ul><li>a</li></ul></li></ul>', 'Buy:\n\n- a'],
    [officeItem('l0', 1, '·', 'a') + officeItem('l0', 2, 'o', 'b') + officeItem('l1', 1, '4.', 'c'), '- a\n    - b\n4. c'],
    // No list counts so.
    [officeItem('l0', 1, '1.', 'a') + officeItem('l0', 2, 'b)', 'c'), '1.\u00a0a\n\nb)\u00a0c'],
    // Pages lay out their text with tables, and some programs put all into an element of a line.
    ['<table><tr><td><table><tr><td><p>a</p>b</td></tr></table></td></tr></table>', 'a\n\nb'],
    ['<b style="font-weight:normal"><p>a</p><p>b</p></b>', 'a\n\nb'],
    [
      '<p>Plan: <img src="data:image/png;base64,AA=="> here</p><p><img src="https://spy.example/x.png">b</p>',
      'Plan: ![](data:image/png;base64,AA==) here\n\nb',
    ],
    ['<p><img src="data:image/png;base64,AA==">Plan</p>', '![](data:image/png;base64,AA==)Plan'],
    ['<p>Due: <span data-formula="<math><mfrac><mi>a</mi><mn>2</mn></mfrac></math>">a/2</span>.</p>', 'Due: $\\frac{a}{2}$.'],
    ['<p>5*3*2 [x] a_b*</p><p>\\\\server\\cases</p>', '5\\*3\\*2 [x] a_b*\n\n\\\\\\server\\cases'],
    ['<p>Dear &lt;Client&gt;,</p><p>a &lt; b, _x_</p>', 'Dear \\<Client>,\n\na < b, \\_x_'],
    ['<p>&lt;Name&gt;</p>', '\\<Name>'],
    ['<p>One alone</p>', undefined],
    ['<p>a</p><pre>if x:\n  y</pre>', undefined],
    ['<div>if x:</div><div>&nbsp;&nbsp;y</div>', undefined],
  ] as const)
    expect(blocksSource(html), html).toBe(source)
})
