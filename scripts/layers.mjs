/**
 * The linter's rule for imports between folders. A file may import from its own folder and from folders
 * further up in this list. Folders in the same line never import each other, and a folder without a line is
 * an error. A subfolder with a line of its own follows that one, not its parent's.
 */
import { dirname, join, relative } from 'node:path';

const LAYERS = [
  // What the page loads beside the client.
  ['../public'],
  ['device'],
  ['device/web'],
  ['core'],
  ['core/text'],
  ['core/strings'],
  ['core/store'],
  ['core/log'],
  ['core/session'],
  ['core/requests'],
  ['core/queue'],
  ['core/reads'],
  ['kit'],
  ['sync'],
  ['buildings'],
  ['records'],
  ['forms'],
  ['timer'],
  ['photos'],
  [
    'workorders',
    'timecards',
    'pmtasks',
    'equipment',
    'inspections',
    'incidents',
    'impairments',
    'tenants',
    'communication',
  ],
  ['shell'],
  // For the tests, which may know everybody.
  ['testing'],
  // The start of the client.
  ['.'],
  ['worker'],
];

const SOURCE = join(import.meta.dirname, '../src');

/** @param {string} file */
function layerOf(file) {
  for (let folder = dirname(relative(SOURCE, file)); ; folder = dirname(folder)) {
    const place = LAYERS.findIndex((line) => line.includes(folder));
    const isInner = folder.includes('/');
    if (place >= 0 || !isInner) return { folder, place };
  }
}

/** @typedef {{ filename: string, report(problem: { node: unknown, message: string }): void }} Context */

const layers = {
  /** @param {Context} context */
  create(context) {
    const from = layerOf(context.filename);

    /** @param {{ source?: { type: string, value?: unknown } | null }} node */
    function check(node) {
      const { source } = node;
      if (typeof source?.value !== 'string' || !source.value.startsWith('.')) return;
      const to = layerOf(join(dirname(context.filename), source.value));
      if (to.folder === from.folder || (to.place >= 0 && to.place < from.place)) return;
      context.report({
        node: source,
        message: `${from.folder} must not know ${to.folder}: see scripts/layers.mjs.`,
      });
    }

    // Without a place in the list, no import can be checked.
    if (from.place < 0) {
      const message = `The folder ${from.folder} has no place in scripts/layers.mjs.`;
      /** @param {unknown} node */
      const Program = (node) => context.report({ node, message });
      return { Program };
    }
    return {
      ImportDeclaration: check,
      ImportExpression: check,
      ExportNamedDeclaration: check,
      ExportAllDeclaration: check,
      TSImportType: check,
    };
  },
};

export default { meta: { name: 'house' }, rules: { layers } };
