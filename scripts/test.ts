/**
 * `npm test`: the tests beside the code, then the journeys against a fresh build, then the totals of both, and
 * what has failed.
 */
import { spawnSync } from 'node:child_process';
import { readFileSync, rmSync } from 'node:fs';

interface Outcome {
  readonly passed: number;
  /** The names of the tests that have failed. */
  readonly failed: readonly string[];
}

interface Units {
  readonly numPassedTests: number;
  readonly testResults: readonly {
    readonly name: string;
    readonly status: string;
    readonly assertionResults: readonly { readonly status: string; readonly fullName: string }[];
  }[];
}

interface Suite {
  readonly suites?: readonly Suite[];
  readonly specs?: readonly {
    readonly ok: boolean;
    readonly file: string;
    readonly title: string;
  }[];
}
interface Journeys extends Suite {
  readonly stats: { readonly expected: number };
}

/** Runs a command and answers whether it succeeded. */
function run(command: string): boolean {
  console.log(`\n> ${command}`);
  return spawnSync(command, { shell: true, stdio: 'inherit' }).status === 0;
}

/** Runs a test runner and reads the outcome off its report; one that breaks down counts as a failure. */
function runTests<T>(command: string, report: string, read: (report: T) => Outcome): Outcome {
  rmSync(report, { force: true });
  const succeeded = run(command);
  const broken = succeeded ? [] : [command];
  try {
    const { passed, failed } = read(JSON.parse(readFileSync(report, 'utf8')) as T);
    return { passed, failed: failed.length > 0 ? failed : broken };
  } catch {
    return { passed: 0, failed: [command] };
  }
}

const failedSpecs = ({ suites = [], specs = [] }: Suite): readonly string[] => [
  ...specs.flatMap(({ ok, file, title }) => (ok ? [] : `${file}: ${title}`)),
  ...suites.flatMap(failedSpecs),
];

if (!run('vite build --logLevel warn')) process.exit(1);

const outcomes = [
  runTests(
    'vitest run --reporter=default --reporter=json --outputFile.json=test-results/units.json',
    'test-results/units.json',
    ({ numPassedTests, testResults }: Units) => ({
      passed: numPassedTests,
      failed: testResults.flatMap(({ name, status, assertionResults }) => {
        const failed = assertionResults.filter((one) => one.status === 'failed');
        // A file that could not be run has no tests.
        if (status === 'failed' && failed.length === 0) return name;
        return failed.map(({ fullName }) => `${name}: ${fullName}`);
      }),
    }),
  ),
  runTests('playwright test', 'test-results/journeys.json', (report: Journeys) => ({
    passed: report.stats.expected,
    failed: failedSpecs(report),
  })),
];

const passed = outcomes.reduce((sum, part) => sum + part.passed, 0);
const failed = outcomes.flatMap((part) => part.failed);
for (const name of failed) console.log(`failed: ${name}`);
console.log(`\n${passed} passed, ${failed.length} failed`);
process.exit(failed.length > 0 ? 1 : 0);
