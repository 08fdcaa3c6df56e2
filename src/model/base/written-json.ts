import { whereFileBelongs } from './own-file.ts'
import { must, refuse } from './refusal.ts'
import type { z } from './schema.ts'

/** Reads JSON that somebody wrote by hand, or refuses it with every fault and where it stands. */
export function readWrittenJson<S extends z.ZodType>(schema: S, text: string): z.output<S> {
  const value = parseWrittenJson(text)
  const read = schema.safeParse(value)
  if (read.success) return read.data
  const elsewhere = whereFileBelongs(value)
  must(!elsewhere, `This file can’t be read here.${elsewhere}`)
  const lines = new Map<string, number>()
  walkJson(text, (path, line) => lines.set(path, line))
  refuse(read.error.issues.map((issue) => issueText(issue, lines)).join('\n'))
}

/** What a text holds that may be cut off, or have a slip in it: then it tells where. */
export function parseWrittenJson(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch (error) {
    return refuse(walkJson(text) ?? `This is no JSON: ${String(error)}`)
  }
}

/** A sentence of the schema with its line, and with the field's path where it doesn't name it. */
function issueText(issue: z.core.$ZodIssue, lines: ReadonlyMap<string, number>): string {
  const path = issue.path.map(String)
  const field = path.join('.')
  if (field === '' && issue.code === 'custom') return issue.message
  const met = issue.code === 'unrecognized_keys' ? [...path, ...issue.keys.slice(0, 1)] : path
  // What is missing has no place but the one where it is missed.
  while (met.length > 0 && !lines.has(met.join('.'))) met.pop()
  const sentence = issue.message.includes(`"${field}"`) || field === '' ? issue.message : `"${field}": ${issue.message}`
  return `Line ${lines.get(met.join('.')) ?? 1}: ${sentence}`
}

const blanks = /[ \t\n\r]*/y
const token =
  /[{}[\],:]|"(?:[ !#-[\]-\uFFFF]|\\(?:["\\/bfnrt]|u[\dA-Fa-f]{4}))*"|(?:-?(?:0|[1-9]\d*)(?:\.\d+)?(?:[Ee][+-]?\d+)?|true|false|null)(?![\w.])/y

const matchAt = (pattern: RegExp, text: string, at: number): string => {
  pattern.lastIndex = at
  return pattern.exec(text)?.[0] ?? ''
}

/**
 * Goes through JSON and tells each value's path and line; gives what is wrong where it stops being JSON. Browsers tell that
 * each in its own way, and some without the place.
 */
function walkJson(text: string, meet?: (path: string, line: number) => void): string | undefined {
  const open: { end: '}' | ']'; name: string | number }[] = []
  let wanted: 'value' | 'name' | 'colon' | 'end' = 'value'
  let last = ''
  let at = 0
  let line = 1
  for (;;) {
    const blank = matchAt(blanks, text, at)
    at += blank.length
    line += blank.split('\n').length - 1
    const inside = open.at(-1)
    if (at === text.length && wanted === 'end' && !inside) return undefined
    const word = matchAt(token, text, at)
    if (inside && word === inside.end && (wanted === 'end' || last === '{' || last === '[')) {
      open.pop()
      wanted = 'end'
    } else if (inside && wanted === 'end' && word === ',') {
      wanted = typeof inside.name === 'number' ? 'value' : 'name'
      if (typeof inside.name === 'number') inside.name += 1
    } else if (inside && wanted === 'name' && word.startsWith('"')) {
      inside.name = String(JSON.parse(word))
      wanted = 'colon'
    } else if (wanted === 'colon' && word === ':') wanted = 'value'
    else if (wanted === 'value' && word !== '' && !'}],:'.includes(word)) {
      meet?.(open.map(({ name }) => name).join('.'), line)
      wanted = word === '{' ? 'name' : word === '[' ? 'value' : 'end'
      if (word === '{') open.push({ end: '}', name: '' })
      if (word === '[') open.push({ end: ']', name: 0 })
    } else return faultAt()
    last = word
    at += word.length
  }

  function faultAt(): string {
    const place = `Line ${line}, column ${at - text.lastIndexOf('\n', at - 1)}`
    const [rest = ''] = text.slice(at, at + 24).split(/[\r\n]/, 1)
    const end = open.at(-1)?.end
    if (rest === '') return `${place}: the text ends too early${end ? `; “${end}” is missing` : ''}.`
    if (last === ',' && end && rest.startsWith(end)) return `${place}: there is a comma too many before “${end}”.`
    const isText = rest.startsWith('"') && (wanted === 'value' || wanted === 'name')
    const fault = {
      value: 'there has to be a value here: a text in straight quotes, a number, true, false or null',
      name: 'there has to be a field’s name here, in straight quotes',
      colon: 'a colon is missing',
      end: end ? `a comma or “${end}” is missing` : 'the JSON is complete before this',
    }[wanted]
    return `${place}: ${isText ? 'this text has no closing quote, or a line break or “\\” in it' : fault}, at “${rest.trimEnd()}”.`
  }
}
