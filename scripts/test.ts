/**
 * `npm test`: the tests beside the code, then the journeys against a fresh build, then the totals of both.
 */
import { spawnSync } from 'node:child_process';
import { readFileSync, rmSync } from 'node:fs';

interface Totals {
  readonly passed: number;
  readonly failed: number;
}

/** Runs a command and answers whether it succeeded. */
function run(command: string): boolean {
  console.log(`\n> ${command}`);
  return spawnSync(command, { shell: true, stdio: 'inherit' }).status === 0;
}

/** Runs a test runner and reads its totals off its report; one that breaks down counts as a failure. */
function runTests<T>(command: string, report: string, read: (report: T) => Totals): Totals {
  rmSync(report, { force: true });
  const succeeded = run(command);
  try {
    const { passed, failed } = read(JSON.parse(readFileSync(report, 'utf8')) as T);
    return { passed, failed: succeeded ? failed : Math.max(failed, 1) };
  } catch {
    return { passed: 0, failed: 1 };
  }
}

if (!run('vite build --logLevel warn')) process.exit(1);

const totals = [
  runTests(
    'vitest run --reporter=default --reporter=json --outputFile.json=test-results/units.json',
    'test-results/units.json',
    (report: { numPassedTests: number; numFailedTests: number }) => ({
      passed: report.numPassedTests,
      failed: report.numFailedTests,
    }),
  ),
  runTests(
    'playwright test',
    'test-results/journeys.json',
    ({ stats }: { stats: { expected: number; unexpected: number; flaky: number } }) => ({
      passed: stats.expected,
      failed: stats.unexpected + stats.flaky,
    }),
  ),
];

const passed = totals.reduce((sum, part) => sum + part.passed, 0);
const failed = totals.reduce((sum, part) => sum + part.failed, 0);
console.log(`\n${passed} passed, ${failed} failed`);
process.exit(failed > 0 ? 1 : 0);
