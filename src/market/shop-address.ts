/** Where a shop stands: the address that the DM wrote, and its place in the campaign. What both say is told once. */
export function shopAddress(place: string, path: string | undefined): string {
  return [path?.split(' / ').includes(place) ? '' : place, path].filter(Boolean).join(' · ')
}
