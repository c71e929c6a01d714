/** A film for the browser's camera: it shows one code. */
import { writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { create } from 'qrcode';

const [WIDTH, HEIGHT, MARGIN] = [640, 480, 4];

/** Answers the film's path. */
export function filmOf(code: string): string {
  const { modules } = create(code, {});
  const scale = Math.floor(HEIGHT / (modules.size + 2 * MARGIN));
  const bright = Buffer.alloc(WIDTH * HEIGHT, 255);
  for (let y = 0; y < modules.size * scale; y++) {
    for (let x = 0; x < modules.size * scale; x++) {
      const isDark = modules.get(Math.floor(y / scale), Math.floor(x / scale));
      if (isDark) bright[(y + MARGIN * scale) * WIDTH + x + MARGIN * scale] = 0;
    }
  }
  const gray = Buffer.alloc((WIDTH * HEIGHT) / 2, 128);
  const frame = [Buffer.from('FRAME\n'), bright, gray];
  const head = Buffer.from(`YUV4MPEG2 W${WIDTH} H${HEIGHT} F10:1 Ip A1:1 C420jpeg\n`);
  const path = join(tmpdir(), `vantro-${encodeURIComponent(code)}-${process.pid}.y4m`);
  writeFileSync(path, Buffer.concat([head, ...frame, ...frame]));
  return path;
}
