/**
 * A canvas for a signature, drawn with a finger or written from a typed name. The strokes are kept as lines,
 * so that they can be drawn again when the phone is turned.
 */

interface Stroke {
  /** The size of the canvas that it was drawn on. On a canvas of another size it is scaled to fit. */
  readonly width: number;
  readonly height: number;
  /** From the middle of the canvas. */
  readonly points: { readonly x: number; readonly y: number }[];
}

interface SignaturePad {
  readonly isEmpty: () => boolean;
  /** Writes a typed name, for people who can't draw. */
  readonly write: (name: string) => void;
  readonly clear: () => void;
  /** The picture in Base64. */
  readonly png: () => string;
}

/** `changed` is called when a stroke begins or ends. */
export function signaturePad(
  canvas: HTMLCanvasElement,
  changed: () => void,
  signal: AbortSignal,
): SignaturePad {
  const pen = canvas.getContext('2d')!;
  let strokes: Stroke[] = [];
  let written = '';
  /** Unfinished strokes by pointer: a hand resting on the screen must not add points to the finger's line. */
  const growing = new Map<number, Stroke>();

  function draw(): void {
    const { width, height } = canvas;
    pen.fillStyle = 'white';
    pen.fillRect(0, 0, width, height);
    pen.lineWidth = 3 * devicePixelRatio;
    pen.lineCap = 'round';
    pen.lineJoin = 'round';
    for (const { points, ...drawn } of strokes) {
      const scale = Math.min(width / drawn.width, height / drawn.height);
      pen.beginPath();
      // A dot is a line to its own start.
      for (const { x, y } of [points[0]!, ...points]) {
        pen.lineTo(width / 2 + x * scale, height / 2 + y * scale);
      }
      pen.stroke();
    }
    if (written) writeName();
  }

  /** As large as fits. */
  function writeName(): void {
    const { width, height } = canvas;
    const font = (size: number) => `italic ${size}px cursive`;
    pen.font = font(100);
    pen.font = font(Math.min(height / 4, (90 * width) / pen.measureText(written).width));
    pen.fillStyle = 'black';
    pen.textAlign = 'center';
    pen.textBaseline = 'middle';
    pen.fillText(written, width / 2, height / 2);
  }

  function addPoint({ pointerId, offsetX, offsetY }: PointerEvent): void {
    const stroke = growing.get(pointerId);
    if (!stroke) return;
    stroke.points.push({ x: offsetX - stroke.width / 2, y: offsetY - stroke.height / 2 });
    draw();
  }

  function endStroke({ pointerId }: PointerEvent): void {
    if (growing.delete(pointerId)) changed();
  }

  Object.assign(canvas, {
    onpointerdown(event: PointerEvent) {
      canvas.setPointerCapture(event.pointerId);
      const stroke = { width: canvas.clientWidth, height: canvas.clientHeight, points: [] };
      strokes.push(stroke);
      growing.set(event.pointerId, stroke);
      addPoint(event);
      changed();
    },
    onpointermove: addPoint,
    onpointerup: endStroke,
    onpointercancel: endStroke,
  });

  const resized = new ResizeObserver(() => {
    canvas.width = canvas.clientWidth * devicePixelRatio;
    canvas.height = canvas.clientHeight * devicePixelRatio;
    draw();
  });
  resized.observe(canvas);
  signal.addEventListener('abort', () => resized.disconnect());

  return {
    isEmpty: () => strokes.length === 0 && !written,
    write(name) {
      written = name;
      draw();
      changed();
    },
    clear() {
      strokes = [];
      written = '';
      draw();
      changed();
    },
    png: () => canvas.toDataURL('image/png').replace(/^.*,/, ''),
  };
}
