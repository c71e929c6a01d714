import { expect, test } from 'vitest';
import { formatted } from './notes.ts';

test.each([
  [
    'Key <b>M4</b>, <BR/>see <i class="x" onclick="x()">log</i>',
    'Key <b>M4</b>, <br>see <i>log</i>',
  ],
  ['5 &lt; 6 &amp;lt; 7', '5 &lt; 6 &amp;lt; 7'],
  [
    'A<img src=x onerror=x()><script>x()</script><!-- x --><svg onload=x()> <iframe src=x>B</iframe>',
    'A&lt;svg onload=x()&gt; B',
  ],
  ['<ul><li>One<li>Two</ul> after', '<ul><li>One<li>Two</li></li></ul> after'],
  [
    '<span style="color: red">Don&rsquo;t</span> run <a href="x">caf&eacute;</a> &#8211; &#x2264; 5 &unknown;',
    'Don’t run café – ≤ 5 &amp;unknown;',
  ],
  [
    '<H3 class="x">Filters</H3>Press <menu>, then <open>',
    '<div>Filters</div>Press &lt;menu&gt;, then &lt;open&gt;',
  ],
  [
    `<div><table border="1">
      <thead><tr><th>Part</th> <th>No.</th></tr></thead>
      <tr><td><p>Belt</p></td>
        <td><div>A <b>12</b></div></td></tr>
    </table></div><section>Every <code>year</code></section>`,
    '<div><div>Part No.</div><div>Belt A <b>12</b></div></div><div>Every year</div>',
  ],
  ['</b>plain < text', 'plain &lt; text'],
])('%s', (notes, shown) => {
  const holder = document.createElement('div');
  holder.append(formatted(notes));
  expect(holder.innerHTML).toBe(shown);
});
