/** For a part of the screen that is no form: tells what is wrong with a figure there that can't be read, and whether one is. */
export function reportFault(part: Element | null): boolean {
  const marked = part?.querySelectorAll<HTMLInputElement>('input[aria-invalid=true]') ?? []
  const field = [...marked].find((input) => !input.checkValidity())
  // The browser tells nothing of a field that is folded away.
  field?.closest('details')?.setAttribute('open', '')
  field?.reportValidity()
  return Boolean(field)
}
