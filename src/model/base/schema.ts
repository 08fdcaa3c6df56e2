import * as z from 'zod'

/**
 * The schema library, set up before the first schema exists: import `z` from here, never from the package.
 * Without `jitless`, each schema compiles a function on first use, which a page's security policy may forbid
 * and which makes the first check of a campaign twice as slow.
 */
z.config({ jitless: true, customError: faultSentence })

/** The validator's own words reach the user, so every fault is a whole sentence about a named field. */
function faultSentence(issue: z.core.$ZodRawIssue): string {
  const path = (issue.path ?? []).map(String)
  const field = path.length ? `"${path.join('.')}"` : 'This'
  switch (issue.code) {
    case 'invalid_type':
      return issue.input === undefined
        ? `${field} is missing.`
        : `${field} must be ${typeWords[issue.expected] ?? issue.expected}.`
    case 'too_small':
      if (issue.minimum === 1 && (issue.origin === 'string' || issue.origin === 'array'))
        return `${field} can’t be empty.`
      return issue.origin === 'string'
        ? `${field} needs at least ${issue.minimum} characters.`
        : issue.origin === 'array'
          ? `${field} needs at least ${issue.minimum} entries.`
          : `${field} must be ${issue.inclusive === false ? 'more than' : 'at least'} ${issue.minimum}.`
    case 'too_big':
      return issue.origin === 'string'
        ? `${field} can have at most ${issue.maximum} characters.`
        : issue.origin === 'array'
          ? `${field} can have at most ${issue.maximum} entries.`
          : `${field} must be ${issue.inclusive === false ? 'less than' : 'at most'} ${issue.maximum}.`
    case 'unrecognized_keys':
      return `${field} has fields that don’t belong there: ${issue.keys.join(', ')}.`
    case 'invalid_value':
      return `${field} must be one of: ${issue.values.map(String).join(', ')}.`
    default:
      return `${field} isn’t valid.`
  }
}

const typeWords: Record<string, string> = {
  string: 'text',
  number: 'a number',
  int: 'a whole number',
  boolean: 'true or false',
  array: 'a list',
  object: 'a record',
  record: 'a record',
}

export { z }
