export function CommunityProfileEditor(_props: { profileRevision: number }): null {
  return null
}
