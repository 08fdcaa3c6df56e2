import { TextLink } from '../links/text-link.tsx'

interface LookUpLinkProps {
  /** What somebody searched, and the campaign doesn't have. */
  text: string
  onClick?: () => void
}

/** People ask in sentences: "how much is a longsword", "longsword price". */
const aroundName =
  /^(?:(?:how much|what|price|cost|buy|does|do|is|are|of|for|an?|the)\s+)+|\s+(?:costs?|prices?|worth|stats?|damage)\s*$/gi

/** Goes on from a search without an answer: what a longsword costs stands in the open rules. */
export function LookUpLink({ text, onClick }: LookUpLinkProps) {
  const name = text
    .replace(/[?!.\s]+$/, '')
    .replaceAll(aroundName, '')
    .trim()
    .slice(0, 100)
  if (!name) return null
  return (
    <TextLink href={`/catalog?pane=open5e&find=${encodeURIComponent(name)}`} onClick={onClick}>
      Look up “{name}” in the open rules
    </TextLink>
  )
}
