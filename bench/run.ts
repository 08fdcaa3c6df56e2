import { endAll } from './begun.ts'

/** Runs one measurement, named by its file, and ends whatever it began. */
try {
  await import(`./${process.argv[2]}`)
} finally {
  await endAll()
}
