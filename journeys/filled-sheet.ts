import { PDFDocument } from 'pdf-lib'

const printed = [
  'Character name · Class & level · Race · Background · Alignment · Experience points',
  'Armor class · Initiative · Speed · Hit point maximum · Current hit points · Hit dice',
]

/** What a player wrote into the form, by the names that such forms give their fields. */
const written: Readonly<Record<string, string>> = {
  CharacterName: 'Brannoch Ironfoot',
  ClassLevel: 'Fighter 4',
  Race: 'Hill dwarf',
  Background: 'Toll keeper',
  STR: '18',
  DEX: '12',
  CON: '16',
  INT: '9',
  WIS: '13',
  CHA: '8',
  AC: '18',
  Initiative: '+1',
  Speed: '25 ft',
  ProfBonus: '+2',
  HPMax: '38',
  HPCurrent: '31',
  'ST Strength': '+6',
  Athletics: '+6',
  'Wpn Name': 'Hand axe',
  'Wpn1 AtkBonus': '+6',
  'Wpn1 Damage': '1d6+4 slashing',
  Equipment: 'Rope\nTorch × 5',
  Spells: 'Cantrips: Light\nLevel 1: Shield, Sleep',
  'Features and Traits': 'Second wind (1 / 1)',
  GP: '31',
}

/** A character sheet as a PDF that somebody filled in; `photo`, a PNG picture, stands on a page of its own. */
export async function filledSheet({ photo, fields = {} }: { photo?: Uint8Array; fields?: typeof written } = {}) {
  const document = await PDFDocument.create()
  const page = document.addPage()
  for (const [index, line] of printed.entries()) page.drawText(line, { x: 40, y: 800 - 20 * index, size: 9 })
  const form = document.getForm()
  for (const [index, [name, text]] of Object.entries({ ...written, ...fields }).entries()) {
    const field = form.createTextField(name)
    if (text.includes('\n')) field.enableMultiline()
    field.setText(text)
    field.addToPage(page, { x: 40 + 260 * (index % 2), y: 700 - 24 * index, width: 240, height: 20 })
  }
  if (photo) {
    const picture = await document.embedPng(photo)
    document.addPage([picture.width, picture.height]).drawImage(picture)
  }
  return { name: 'brannoch.pdf', mimeType: 'application/pdf', buffer: Buffer.from(await document.save()) }
}
