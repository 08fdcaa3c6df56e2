/**
 * All parts of a record but those that clients of earlier versions know. Those are named, since they never become more: a
 * part that was forgotten among the newer ones would be lost as soon as such a client sends the record.
 */
export function newerParts<Part extends string, Older extends Part>(
  shape: Readonly<Record<Part, unknown>>,
  older: readonly Older[],
): Exclude<Part, Older>[] {
  const isOlder = (part: Part) => older.some((known) => known === part)
  return (Object.keys(shape) as Part[]).filter((part): part is Exclude<Part, Older> => !isOlder(part))
}
