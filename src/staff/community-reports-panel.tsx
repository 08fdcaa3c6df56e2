export function CommunityReportsPanel(): null {
  return null
}
