import { spawn } from 'node:child_process'
import { constants } from 'node:os'
import { delimiter, isAbsolute, resolve } from 'node:path'
import { project } from './paths.mjs'
import { Fault } from './script.mjs'

const parent = process.ppid

/** Runs a command in the project and gives its exit code; whatever ends this process ends the command too. */
export function run(command, parameters, { env = {}, output = 'inherit' } = {}) {
  return new Promise((done, fail) => {
    const path = [resolve(project, 'node_modules/.bin'), process.env.PATH].join(delimiter)
    const plain = process.stdout.isTTY ? {} : { NO_COLOR: '1' }
    const child = spawn(command, parameters, {
      cwd: project,
      env: { ...process.env, ...plain, PATH: path, ...env },
      stdio: ['inherit', output, 'inherit'],
      // Windows starts the commands of packages only through its shell.
      shell: process.platform === 'win32' && !isAbsolute(command),
    })
    let text = ''
    child.stdout?.on('data', (chunk) => (text += chunk))
    const letGo = endTogether(child)
    child.on('error', ({ message }) => fail(new Fault(`${command} could not be started: ${message}`)))
    child.on('close', (code, signal) => {
      letGo()
      done({ code: code ?? 128 + constants.signals[signal], text })
    })
  })
}

function endTogether(child) {
  let ending = false
  const end = (signal) => {
    // A second signal would cut the child's closing short, and a terminal's Ctrl-C reaches it without us.
    if (!ending && !(signal === 'SIGINT' && process.stdin.isTTY)) child.kill(signal)
    ending = true
  }
  process.on('SIGINT', end).on('SIGTERM', end)
  // npm passes a signal only to the shell between us, which ends without a word.
  const watch = setInterval(() => {
    if (process.env.npm_lifecycle_event && process.ppid !== parent) end('SIGTERM')
  }, 250)
  return () => {
    clearInterval(watch)
    process.off('SIGINT', end).off('SIGTERM', end)
  }
}

/** Whatever the system ends can't say why itself. */
export function assertSpared(what, code, memory) {
  if (code === 128 + constants.signals.SIGKILL)
    throw new Fault(
      `${what} was ended by the system, as when memory runs out. Close other programs or add swap space, so that ${memory} are free, and try again.`,
    )
}

/** Runs a step that the following ones need. */
export async function runStep(what, command, parameters, options) {
  const { code } = await run(command, parameters, options)
  assertSpared(what, code, '2 GB')
  if (code !== 0) throw new Fault(`${what} failed.`)
}
