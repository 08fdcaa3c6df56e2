export function OwnerControls(): null {
  return null
}
