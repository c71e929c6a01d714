import { render } from 'lit-html';
import { expect, test, vi } from 'vitest';
import { draw } from './sections.ts';

test('A section that fails is logged and leaves the others standing', () => {
  const logged = vi.spyOn(console, 'error').mockImplementation(() => {});
  const broken = () => {
    throw new Error('no such field');
  };
  const screen = document.createElement('div');
  render(draw([(name) => `${name},`, broken, () => 'history'], 'details'), screen);
  expect(screen.textContent).toBe('details,history');
  expect(logged).toHaveBeenCalledOnce();
});
