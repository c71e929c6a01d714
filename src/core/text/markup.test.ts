import { expect, test } from 'vitest';
import { piecesOf, withoutMarkup } from './markup.ts';

test.each([
  ['Pressure <50 & >20, R&D', 'Pressure <50 & >20, R&D'],
  ['<b>Belts</b> &amp; <span style="color:red">chains</span>&#33;', 'Belts & chains!'],
  ['Caf&eacute; &plusmn;2 &constructor; &#0;', 'Café ±2 &constructor; &#0;'],
  ['<P>Look<br/>twice</P><p>then go</p>', 'Look\ntwice\nthen go'],
  ['Steps: <ul><li>Oil</li><li>Wipe</li></ul>', 'Steps: \n - Oil\n - Wipe'],
  ['<img src=x onerror="alert(1)"><script>alert(2)</script>', 'alert(2)'],
])('%s reads %s', (markup, text) => {
  expect(withoutMarkup(markup)).toBe(text);
});

test('What is closed in the wrong order, or never, takes nothing with it', () => {
  expect(piecesOf('<ul><li><b>Oil</li><li>Wipe</b></ul>!')).toEqual([
    {
      tag: 'ul',
      inside: [
        { tag: 'li', inside: [{ tag: 'strong', inside: ['Oil'] }] },
        { tag: 'li', inside: ['Wipe'] },
      ],
    },
    '!',
  ]);
});
