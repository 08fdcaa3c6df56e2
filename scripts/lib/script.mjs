/** A fault that the person at the terminal can mend: its sentence is all that they need to see. */
export class Fault extends Error {}

/** Does a script's work, which gives the exit code. */
export async function script(work) {
  try {
    process.exitCode = await work()
  } catch (error) {
    if (!(error instanceof Fault)) throw error
    console.error(error.message)
    process.exitCode = 1
  }
}
