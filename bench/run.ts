import { endAll } from './begun.ts'

/** Runs one measurement, named by its file, and ends whatever it began, also when it is cut off itself. */
for (const signal of ['SIGINT', 'SIGTERM'] as const)
  process.once(signal, () => void endAll().finally(() => process.exit(1)))
try {
  await import(`./${process.argv[2]}`)
} finally {
  await endAll()
}
