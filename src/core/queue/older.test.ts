import { expect, test } from 'vitest';
import { decodeWrite } from './older.ts';
import { onlyAdds, touchesKind } from './touched-parts.ts';

test.each([
  ['submitAddImpairmentComment', 'comment'],
  ['submitAddCoding', 'coding'],
])('%s of an older version is found among others of its kind', (fsbmt, kind) => {
  const write = decodeWrite(JSON.stringify({ servlet: 'OBMB', parameters: { fsbmt } }));
  expect([touchesKind(kind, write), onlyAdds(write)]).toEqual([true, true]);
});
