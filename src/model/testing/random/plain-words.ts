/** Ids of the random campaign: of its characters and ships, whose names are capitalized, and of whatever a command made. */
const id = /(?<![\w/])(?:ana|ben|cleo|mira|gull|skiff|r\d+(?:-[\w-]+)?)(?![\w/-])/

/** "1 days". Not of "2 + 1 days", nor of words that only end like many. */
const oneAsMany = /(?<![\d.,:/–×-])1 (?!(?:across|always|as|gas|has|is|its|leads|less|minus|plus|this|was)\b)[a-z]+s\b/

/** "2.3340277777777776", and a command's name: "Blacksmith service: profile". */
const forPrograms = /\d\.\d{4,}|(?:operation recorded|Blacksmith service|Hourly downtime|Campaign economy): [a-z].*/

/** "8174 cp unpaid", where a price would say “81 gp, 7 sp, 4 cp”. Whoever makes change counts each coin: "1 gp → 100 cp". */
const onlyCopper = /(?<!→.*|[\d,.])\d{3,} cp\b(?!.*→)/

/** What nobody should read in a text of the random campaign, if there is anything: an id, one counted as many, or what only programs read. */
export function wordFault(text: string): string | undefined {
  // A smith's work is marked with its number, wherever it is sold later.
  const said = text.replace(/Commission record: \S+\./, '')
  const [found] = id.exec(said) ?? oneAsMany.exec(said) ?? forPrograms.exec(said) ?? []
  return found && `"${found}" in: ${text}`
}

/** The same in what people are told; a form may count in copper. */
export function toldFault(text: string): string | undefined {
  return wordFault(text) ?? (onlyCopper.test(text) ? `Only copper in: ${text}` : undefined)
}
