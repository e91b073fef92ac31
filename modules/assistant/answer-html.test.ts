// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import { answerHtml, documentHtml } from './answer-html'

// Checks that both converters keep the lines of a letter. Markdown is rendered, while the last
// row's block tags make documentHtml return it untouched, double asterisks included.
test.each([
  ['Yours faithfully,\n\n__________\nAna Reis', '<p>Yours faithfully,</p>\n<p>__________</p>\n<p>Ana Reis</p>\n'],
  ['Part one\n\n---\n\nPart two', '<p>Part one</p>\n<hr>\n<p>Part two</p>\n'],
  ['**Ana Reis**<br>\nRua Formosa<br>Porto\n\nDear Sirs', '<p><strong>Ana Reis</strong><br>Rua Formosa<br>Porto</p>\n<p>Dear Sirs</p>\n'],
  ['<p>2 ** 3</p>\n\n<p>Ana<br>\nReis</p>', '<p>2 ** 3</p>\n\n<p>Ana<br>\nReis</p>'],
])('letters keep their lines, in whichever way a model writes them: %j', (written, html) => {
  expect(documentHtml(written)).toBe(html)
})

test('a letter that is copied from an answer has its line to sign on', () => {
  // The underscores parse as a rule even directly below a line of text.
  expect(answerHtml('Yours faithfully,\n__________')).toContain('<p>__________</p>')
})
