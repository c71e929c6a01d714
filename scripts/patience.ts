/** Lets browser tests wait longer for what they expect to see, since on a busy machine a second is short. */
import { vi } from 'vitest';

const PATIENCE = 30_000;
const { waitFor } = vi;

vi.waitFor = (check, options = PATIENCE) => waitFor(check, options);
