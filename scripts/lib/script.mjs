/** A fault that the person at the terminal can mend: its sentence is all that they need to see. */
export class Fault extends Error {}

const oldestNode = 20

/** Does a script's work, which gives the exit code. */
export async function script(work) {
  // The server may run as another user, who reads what is installed and built here. What is private says so itself.
  process.umask(0o022)
  try {
    if (Number(process.versions.node.split('.')[0]) < oldestNode)
      throw new Fault(
        `Coinreckoner needs Node.js ${oldestNode} or newer, and this is ${process.versions.node}. Install one from https://nodejs.org and try again.`,
      )
    process.exitCode = await work()
  } catch (error) {
    const isUnreadable = error.code === 'EACCES'
    if (!isUnreadable && !(error instanceof Fault)) throw error
    console.error(
      isUnreadable ? `This user may not use ${error.path}, which belongs to Coinreckoner. Let it.` : error.message,
    )
    process.exitCode = 1
  }
}
