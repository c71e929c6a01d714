/** The sections of a record's screen. Each is drawn by itself: one that fails leaves the others standing. */
import { nothing } from 'lit-html';
import { logError } from '../core/errors.ts';

/** Answers what it shows of the scene, or nothing. */
export type Section<Scene> = (scene: Scene) => unknown;

export function draw<Scene>(sections: readonly Section<Scene>[], scene: Scene): unknown[] {
  return sections.map((section) => {
    try {
      return section(scene);
    } catch (error) {
      logError(error);
      return nothing;
    }
  });
}
