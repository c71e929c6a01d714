/** Notes that somebody may have formatted elsewhere: a few plain tags count, all else is text. */
const TAG = /<(\/?)(b|strong|i|em|u|p|div|br|ul|ol|li)\b[^<>]*>/gi;
const LETTERS: Readonly<Record<string, string>> = {
  '&lt;': '<',
  '&gt;': '>',
  '&quot;': '"',
  '&#39;': "'",
  '&nbsp;': '\u00a0',
  '&amp;': '&',
};

export function formatted(notes: string): DocumentFragment {
  const whole = document.createDocumentFragment();
  const open: HTMLElement[] = [];
  const add = (node: string | Node) => (open.at(-1) ?? whole).append(node);
  let end = 0;
  for (const { 0: tag, 1: closes, 2: name = '', index } of notes.matchAll(TAG)) {
    add(asText(notes.slice(end, index)));
    end = index + tag.length;
    if (closes) {
      const place = open.findLastIndex(({ localName }) => localName === name.toLowerCase());
      if (place >= 0) open.length = place;
      continue;
    }
    const element = document.createElement(name);
    add(element);
    if (element.localName !== 'br') open.push(element);
  }
  add(asText(notes.slice(end)));
  return whole;
}

const asText = (text: string) =>
  text.replace(/&(?:lt|gt|quot|#39|nbsp|amp);/g, (letter) => LETTERS[letter]!);
