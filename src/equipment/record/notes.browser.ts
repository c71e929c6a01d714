import { expect, test } from 'vitest';
import { formatted } from './notes.ts';

test.each([
  [
    'Key <b>M4</b>, <BR/>see <i class="x" onclick="x()">log</i>',
    'Key <b>M4</b>, <br>see <i>log</i>',
  ],
  ['5 &lt; 6 &amp;lt; 7', '5 &lt; 6 &amp;lt; 7'],
  [
    '<img src=x onerror=x()><script>x()</script>',
    '&lt;img src=x onerror=x()&gt;&lt;script&gt;x()&lt;/script&gt;',
  ],
  ['<ul><li>One<li>Two</ul> after', '<ul><li>One<li>Two</li></li></ul> after'],
  [
    '<span style="color: red">Don&rsquo;t</span> run <a href="x">caf&eacute;</a> &#8211; &#x2264; 5 &unknown;',
    'Don’t run café – ≤ 5 &amp;unknown;',
  ],
  ['</b>plain < text', 'plain &lt; text'],
])('%s', (notes, shown) => {
  const holder = document.createElement('div');
  holder.append(formatted(notes));
  expect(holder.innerHTML).toBe(shown);
});
