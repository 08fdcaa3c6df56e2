import { groupBy } from '#model/base/group-by.ts'
import { isRecord } from '#model/base/is-record.ts'
import { whereFileBelongs } from '#model/base/own-file.ts'
import { parseOrRefuse, refuse } from '#model/base/refusal.ts'
import { joinNames } from '#model/base/text.ts'
import { type CharacterSheet, characterSheetSchema } from '#model/records/characters/character-sheet.ts'
import type { SheetReading } from '#model/records/characters/imported-sheet.ts'
import { englishLabels } from '#model/rules/sheet-import/labels-abroad.ts'
import { fieldsInReading } from '#model/rules/sheet-import/fields-in-reading.ts'
import { combineSheetReadings } from '#model/rules/sheet-import/combine-sheet-readings.ts'
import { sheetFromForm } from '#model/rules/sheet-import/sheet-fields.ts'
import { refusePicture } from '#platform/picture-file.ts'
import { readJsonFile } from '#platform/read-json-file.ts'
import { endOf } from '#platform/reading/page-columns.ts'
import type { PageLine } from '#platform/reading/page-lines.ts'
import { orderPageLines } from '#platform/reading/page-order.ts'
import { sheetFromJson } from './sheet-from-json.ts'
import { sheetFromOwnPrint } from './sheet-from-own-print.ts'
import { sheetFromPrintedForm } from './sheet-from-printed-form.ts'
import { sheetFieldsFromText } from './sheet-from-text.ts'
import {
  charactersOn,
  sheetFromLines,
  sheetFromTypedPage,
  titleOf,
  typedText,
  withUntold,
} from './sheet-from-typed-page.ts'
import { type SheetInCampaign, sheetsInCampaign } from './sheets-in-campaign.ts'

export const sheetFileTypes =
  'application/pdf,application/json,image/png,image/jpeg,image/webp,.pdf,.json,.png,.jpg,.jpeg,.webp'

type SheetFileReading = (
  | { reading: SheetReading }
  /** What the application wrote itself is a sheet already. */
  | {
      sheet: CharacterSheet
      /** The fields that its paper has; a file has all of them. */
      supplied?: string[]
      /** All that a campaign's copy holds, where it is one. */
      among?: readonly SheetInCampaign[]
    }
) & {
  /** What couldn't be read, and what was read without being sure. */
  warnings: string[]
}

const notOnPaper =
  'A printed sheet brings no portrait, and no notes and values of things. “Export sheet / draft” under “Sheet tools” takes all of it along.'

/** Reads a character out of a PDF, a picture or a JSON file. What reads PDF files and pictures is loaded for the first one. */
export async function readCharacterSheetFile(file: File): Promise<SheetFileReading> {
  const name = file.name.toLowerCase()
  if (name.endsWith('.json') || file.type === 'application/json') {
    const content = await readJsonFile(file, 'That JSON could not be read.')
    if (isRecord(content) && content['version'] === 1 && isRecord(content['scores']))
      return { sheet: parseOrRefuse(characterSheetSchema, content), warnings: [] }
    if (isRecord(content) && (content['kind'] === 'velto' || content['kind'] === 'coinreckon-locked')) {
      const among = await sheetsInCampaign(content)
      return { sheet: among[0].sheet, among, warnings: [] }
    }
    const reading =
      sheetFromJson(content) ??
      refuse(`That file does not look like a 2014 character sheet.${whereFileBelongs(content)}`)
    return { reading, warnings: [] }
  }
  if (/\.(?:png|jpe?g|webp)$/.test(name) || file.type.startsWith('image/')) {
    const { readImageText } = await import('#platform/reading/ocr-reader.ts')
    const { text, boxes } = withEnglishLabels(await readImageText(file))
    const own = ownPrintOnPicture(boxes, text)
    if (own) return { ...own, warnings: [notOnPaper] }
    const reading =
      sheetFromPage(boxes, text) ??
      refuse('No reliable character fields were found. Use a clear sheet image, PDF or JSON export.')
    return { reading, warnings: othersIn(typedText(boxes) || text) }
  }
  if (!name.endsWith('.pdf') && file.type !== 'application/pdf')
    await refusePicture(file, 'Use a PDF, PNG, JPEG, WebP or JSON character sheet.')
  const { readPdfPlain } = await import('#platform/reading/read-pdf-plain.ts')
  const { fields, inFileOrder, warnings, ...page } = await readPdfPlain(file)
  const { text, boxes } = withEnglishLabels(page)
  const form = sheetFromForm([...fields])
  // Where the names of its fields don't tell, their places do.
  const isTelling = Object.values(form?.abilities ?? {}).some(({ score }) => score)
  const own = inFileOrder ? sheetFromOwnPrint(inFileOrder) : ownPrintOnPicture(boxes, text)
  if (own && !isTelling) return { ...own, warnings: [...warnings, notOnPaper] }
  const beside = isTelling ? sheetFieldsFromText(text + titleOf(text)) : sheetFromPage(boxes, text)
  const reading =
    combineSheetReadings(form, beside) ??
    refuse('No reliable character fields were found. Review the scan quality or use a filled PDF/JSON export.')
  return { reading, warnings: [...warnings, ...othersIn(typedText(boxes) || text)] }
}

function withEnglishLabels({ text, boxes }: { text: string; boxes: readonly PageLine[] }) {
  const read = englishLabels([text, ...boxes.map((line) => line.text)].join('\n'))
  return { text: read(text), boxes: boxes.map((line) => ({ ...line, text: read(line.text) })) }
}

/** In the text of a picture, what stands beside each other in two columns is one line. */
function ownPrintOnPicture(boxes: readonly PageLine[], text: string) {
  const pages = Array.from(groupBy(boxes, ({ page }) => page).values(), (page) =>
    orderPageLines(page, Math.max(...page.map(endOf))),
  )
  const lines = pages.flat().map((line) => line.text)
  return sheetFromOwnPrint(lines.join('\n')) ?? sheetFromOwnPrint(text)
}

/**
 * Reads a page as typed lines, as the boxes of a form and as running text. The wrong way finds little, and gives some of it
 * to others: the one that finds most counts.
 */
export function sheetFromPage(boxes: readonly PageLine[], text: string): SheetReading | undefined {
  const form = sheetFromPrintedForm(boxes)
  // Above a form's boxes, its title may say whose it is.
  const named = form && combineSheetReadings(form, sheetFieldsFromText(titleOf(text)))
  const [fullest] = [sheetFromTypedPage(boxes), named, sheetFromLines(text)]
    .flatMap((reading) => (reading ? [{ reading, found: fieldsInReading(reading).length }] : []))
    .toSorted((one, other) => other.found - one.found)
  const reading = fullest?.reading
  return reading && reading === named ? withUntold(reading, boxes.map((box) => box.text).join('\n')) : reading
}

function othersIn(text: string): string[] {
  const [own, ...others] = charactersOn(text).map(({ name }) => name)
  return others.length > 0
    ? [`Only ${own} comes from this file. The others in it need files of their own: ${joinNames(others)}.`]
    : []
}
