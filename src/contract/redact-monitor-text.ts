/**
 * Takes email addresses, credentials, address queries, room codes and long tokens out of a text before anybody keeps
 * or copies it. The order matters: each rule leaves words that the next one would otherwise swallow.
 */
const rules: readonly (readonly [RegExp, string])[] = [
  [/[A-Za-z0-9._%+-]+@[A-Za-z0-9.-]+\.[A-Za-z]{2,}/g, '[email removed]'],
  [/\bbearer\s+\S+/gi, 'Bearer [removed]'],
  [/\b(token|session|secret|apikey|api_key|api-key|key|password|cookie|authorization)\s*[:=]\s*\S+/gi, '$1=[removed]'],
  [/(https?:\/\/[^\s?#]+)[?#]\S*/gi, '$1'],
  [/\b((?:join|code|room)\b\s*[:=#]?\s*)[A-Za-z0-9-]{4,}/gi, '$1[code removed]'],
  [/\b(?=[A-Z0-9]*\d)(?=[A-Z0-9]*[A-Z])[A-Z0-9]{6,10}\b/g, '[code removed]'],
  [/[A-Za-z0-9_\-+/=]{24,}/g, '[removed]'],
]

export function redactMonitorText(text: string | null | undefined): string {
  return rules.reduce((rest, [pattern, replacement]) => rest.replace(pattern, replacement), text ?? '')
}
