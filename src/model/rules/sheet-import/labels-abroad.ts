/** What sheets and statblocks in German, French, Spanish, Portuguese and Polish call what ours have. */
const labels: readonly (readonly [ours: string, ...theirs: string[]])[] = [
  [
    'Name',
    'Charaktername',
    'Nom(?: du personnage)?',
    'Nombre(?: del personaje)?',
    'Nome(?: do personagem)?',
    'Imię(?: postaci)?',
  ],
  ['Race', 'Volk|Rasse|Spezies', 'Espèce', 'Raza|Especie', 'Raça|Espécie', 'Rasa|Gatunek'],
  ['Class', 'Klasse', 'Classe', 'Clase', 'Classe', 'Klasa'],
  ['Level', 'Stufe', 'Niveau', 'Nivel', 'Nível', 'Poziom'],
  ['Background', 'Hintergrund', 'Historique', 'Trasfondo', 'Antecedentes?', 'Pochodzenie'],
  ['Alignment', 'Gesinnung', 'Alignement', 'Alineamiento', 'Alinhamento|Tendência', 'Charakter'],
  ['STR', 'Stärke|STÄ', 'Force|FOR', 'Fuerza|FUE', 'Força|FOR', 'Siła|SIŁ'],
  ['DEX', 'Geschicklichkeit|GES', 'Dextérité', 'Destreza|DES', 'Destreza|DES', 'Zręczność|ZRĘ|ZRC'],
  ['CON', 'Konstitution|KON', 'Constitution', 'Constitución', 'Constituição', 'Kondycja|KON'],
  ['INT', 'Intelligenz', 'Intelligence', 'Inteligencia', 'Inteligência', 'Inteligencja|Intelekt'],
  ['WIS', 'Weisheit|WEI', 'Sagesse|SAG', 'Sabiduría|SAB', 'Sabedoria|SAB', 'Mądrość|MĄD|Roztropność|RZT'],
  ['CHA', 'Charisma', 'Charisme', 'Carisma|CAR', 'Carisma|CAR', 'Charyzma'],
  [
    'AC',
    'Rüstungsklasse|RK',
    'Classe d.armure|CA',
    'Clase de armadura|CA',
    'Classe de armadura|CA',
    'Klasa pancerza|KP',
  ],
  [
    'HP',
    'Trefferpunkte|TP',
    'Points de vie|PV',
    'Puntos de (?:golpe|vida)|PG|PV',
    'Pontos de vida|PV',
    'Punkty (?:wytrzymałości|życia)|PW|PŻ',
  ],
  ['Speed', 'Bewegungsrate|Geschwindigkeit', 'Vitesse', 'Velocidad', 'Deslocamento|Velocidade', 'Szybkość|Prędkość'],
  [
    'CR',
    'Herausforderungsgrad|HG',
    '(?:Facteur de )?puissance|Dangerosité|FP',
    '(?:Valor de )?desafío|VD',
    '(?:Nível de )?desafio|ND',
    '(?:Stopień )?wyzwani[ea]|SW',
  ],
  ['XP', 'EP', 'PX', 'PX', 'XP', 'PD'],
  [
    'Equipment',
    'Ausrüstung|Inventar',
    'Équipement|Inventaire|Matériel',
    'Equipo|Inventario',
    'Equipamento|Inventário',
    'Ekwipunek|Wyposażenie',
  ],
  ['Money', 'Geld|Münzen', 'Argent|Bourse', 'Dinero|Monedas', 'Dinheiro|Moedas', 'Pieniądze|Monety'],
  ['Languages', 'Sprachen', 'Langues', 'Idiomas', 'Idiomas', 'Języki'],
  ['Attacks', 'Angriffe|Waffen', 'Attaques|Armes', 'Ataques|Armas', 'Ataques|Armas', 'Ataki|Broń'],
  [
    'Spells',
    '(?:Vorbereitete )?Zauber(?:sprüche)?',
    'Sorts(?: préparés| connus)?',
    '(?:Conjuros|Hechizos)(?: preparados| conocidos)?',
    'Magias(?: preparadas| conhecidas)?',
    '(?:Przygotowane )?(?:Zaklęcia|Czary)',
  ],
  [
    'Slots',
    '(?:Zauber)?plätze',
    'emplacements?(?: de sorts?)?',
    'espacios?(?: de conjuros?)?',
    'espaços?(?: de magias?)?',
    'komór(?:ki|ek)',
  ],
  [
    'Proficiency bonus',
    'Übungsbonus',
    'Bonus de maîtrise',
    'Bonificador (?:de|por) competencia',
    'Bônus de proficiência',
    'Premia z biegłości',
  ],
  ['Hit dice', 'Trefferwürfel', 'Dés? de vie', 'Dados de (?:golpe|vida)', 'Dados de vida', 'Kości wytrzymałości'],
  [
    'Saving throws',
    'Rettungswürfe',
    '(?:Jets de )?sauvegardes?',
    '(?:Tiradas de )?salvaci(?:ón|ones)',
    'Salvaguardas|Testes de resistência',
    'Rzuty obronne',
  ],
  ['Skills', 'Fertigkeiten', 'Compétences', 'Habilidades', 'Perícias', 'Umiejętności'],
  ['Cantrips', 'Zaubertricks', 'Tours de magie|Sorts mineurs', 'Trucos', 'Truques', 'Sztuczki'],
  ['Features', '(?:Klassen)?merkmale', 'Capacités|Aptitudes', 'Rasgos', 'Características', 'Cechy|Zdolności'],
  ['Feats', 'Talente', 'Dons', 'Dotes', 'Talentos', 'Atuty'],
  [
    'Companion',
    'Tiergefährt(?:e|in)|Begleiter(?:in)?|Vertrauter?|Reittier',
    'Compagnon(?: animal)?|Familier|Monture',
    'Compañer[oa](?: animal)?|Familiar|Montura',
    'Companheir[oa](?: animal)?|Familiar|Montaria',
    'Towarzysz(?:ka)?|Chowaniec|Wierzchowiec',
  ],
  ['Personality', 'Persönlichkeit', 'Personnalité', 'Personalidad', 'Personalidade', 'Osobowość'],
  ['Appearance', 'Aussehen', 'Apparence', 'Apariencia', 'Aparência', 'Wygląd'],
  [
    'Backstory',
    '(?:Hintergrund|Vor)geschichte',
    'Histoire du personnage',
    'Historia del personaje',
    'História do personagem',
    'Historia postaci',
  ],
  ['Allies', 'Verbündete', 'Alliés', 'Aliados', 'Aliados', 'Sojusznicy'],
  ['Notes', 'Notizen', 'Remarques', 'Notas', 'Notas', 'Notatki'],
  ['Age', 'Alter', 'Âge', 'Edad', 'Idade', 'Wiek'],
]

/** The classes that rules go by. */
const classes: typeof labels = [
  ['Barbarian', 'Barbar(?:in)?', 'Barbare', 'Bárbar[oa]', 'Bárbar[oa]', 'Barbarzyńca'],
  ['Bard', 'Bard(?:e|in)', 'Barde', 'Bard[oa]', 'Bard[oa]', 'Bardka'],
  ['Cleric', 'Kleriker(?:in)?', 'Clerc|Prêtre', 'Clérig[oa]', 'Clérig[oa]', 'Kleryk|Kapłan(?:ka)?'],
  ['Druid', 'Druid(?:e|in)', 'Druide(?:sse)?', 'Druida', 'Druida', 'Druidka'],
  ['Fighter', 'Kämpfer(?:in)?', 'Guerri(?:er|ère)', 'Guerrer[oa]', 'Guerreir[oa]', 'Wojowni(?:k|czka)'],
  ['Monk', 'Mönch', 'Moine', 'Monje', 'Monge', 'Mnich'],
  ['Paladin', 'Paladinin', 'Paladine', 'Paladín', 'Paladin[oa]', 'Paladynka?'],
  ['Ranger', 'Waldläufer(?:in)?', 'Rôdeu(?:r|se)', 'Explorador(?:a)?', 'Patrulheir[oa]', 'Łowca|Tropiciel(?:ka)?'],
  ['Rogue', 'Schurk(?:e|in)', 'Roublarde?', 'Pícar[oa]', 'Ladin[oa]', 'Łotr(?:zyca)?'],
  ['Sorcerer', 'Zauberer|Zauberin', 'Ensorceleu(?:r|se)', 'Hechicer[oa]', 'Feiticeir[oa]', 'Zaklinacz(?:ka)?'],
  ['Warlock', 'Hexenmeister(?:in)?', 'Occultiste', 'Bruj[oa]', 'Brux[oa]', 'Czarownik|Czarownica'],
  ['Wizard', 'Magier(?:in)?', 'Magicien(?:ne)?', 'Mag[oa]', 'Mag[oa]', 'Czarodziej(?:ka)?'],
]

/** The same for skills, where they have a bonus: in a text, "Histoire" is somebody's past. */
const skills: typeof labels = [
  ['Acrobatics', 'Akrobatik', 'Acrobaties?', 'Acrobacias', 'Acrobacia', 'Akrobatyka'],
  [
    'Animal Handling',
    'Mit Tieren umgehen|Umgang mit Tieren',
    'Dressage',
    '(?:Trato con|Manejo de) animales',
    '(?:Lidar com|Adestrar) animais',
    'Opieka nad zwierzętami',
  ],
  ['Arcana', 'Arkane Kunde', 'Arcanes?', 'Arcanos|Conocimiento arcano', 'Arcanismo', 'Wiedza tajemna|Arkana'],
  ['Athletics', 'Athletik', 'Athlétisme', 'Atletismo', 'Atletismo', 'Atletyka'],
  ['Deception', 'Täusch(?:en|ung)', 'Tromperie|Supercherie', 'Engaño', 'Enganação', 'Oszustwo'],
  ['History', 'Geschichte', 'Histoire', 'Historia', 'História', 'Historia'],
  ['Insight', 'Motiv erkennen|Einsicht', 'Perspicacité|Intuition', 'Perspicacia', 'Intuição', 'Intuicja|Wnikliwość'],
  ['Intimidation', 'Einschüchter(?:n|ung)', 'Intimidation', 'Intimidación', 'Intimidação', 'Zastraszanie'],
  ['Investigation', 'Nachforschung(?:en)?', 'Investigation', 'Investigación', 'Investigação', 'Śledztwo'],
  ['Medicine', 'Heilkunde', 'Médecine', 'Medicina', 'Medicina', 'Medycyna'],
  ['Nature', 'Naturkunde', 'Nature', 'Naturaleza', 'Natureza', 'Przyroda'],
  ['Perception', 'Wahrnehmung', 'Perception', 'Percepción', 'Percepção', 'Percepcja'],
  ['Performance', 'Auftreten', 'Représentation', 'Interpretación', 'Atuação', 'Występy'],
  ['Persuasion', 'Überzeugen', 'Persuasion', 'Persuasión', 'Persuasão', 'Perswazja'],
  ['Religion', 'Religion', 'Religion', 'Religión', 'Religião', 'Religia'],
  ['Sleight of Hand', 'Fingerfertigkeit', 'Escamotage', 'Juego de manos', 'Prestidigitação', 'Zwinne dłonie'],
  ['Stealth', 'Heimlichkeit', 'Discrétion', 'Sigilo', 'Furtividade', 'Skradanie(?: się)?'],
  ['Survival', 'Überlebenskunst', 'Survie', 'Supervivencia', 'Sobrevivência', '(?:Sztuka )?przetrwani[ae]'],
]

/**
 * Abbreviations that may stand on either side of a label in a row of headings with single blanks.
 * labelOf puts this text into its pattern twice, so it stays a string, and the group keeps its
 * alternatives together there. Our own DEX, CON and the rest belong in it as well, because labels
 * are replaced one after another: in "STÄ GES KON", STÄ has already become STR when GES is looked
 * for and needs a known neighbour before it. An abbreviation that is added to the labels has to be
 * added here too.
 */
const ability = '(?:ST[RÄ]|SIŁ|FOR|FUE|GES|DE[SX]|ZR[ĘC]|[CK]ON|INT|WEI|WIS|SA[GB]|MĄD|RZT|CHA|CAR)'

/** A label stands at the beginning of something, before its value, another label or nothing. */
const labelOf = (names: string) =>
  new RegExp(
    String.raw`(?<=^|[|,;:•·\t/(–—-][^\S\n]?|[^\S\n]{2}|\d\)?[^\S\n]|(?<!\p{L})${ability}[^\S\n])(?:${names})(?=[^\S\n]*(?:[:=|(),/]|[+-]?\d|$)|\t|[^\S\n]{2}|[^\S\n](?:${ability}(?!\p{L})|- ))`,
    'gimu',
  )

/** In a title, a class stands anywhere before its level: "Rôdeuse elfe de niveau 4"; but a "Libro de mago x2" is a book. */
const classOf = (names: string) =>
  new RegExp(
    String.raw`${labelOf(names).source}|(?<!\p{L}|\bd[eo] )(?:${names})(?!\p{L})(?=[^\n\d:]{0,25}\d{1,2}(?!\d)[^\n\d]{0,20}$)`,
    'gimu',
  )

/**
 * A skill counts only right before a signed bonus, with at most a colon and blanks between them,
 * and not as the end of a longer word. Brackets after the name belong to the match, while the
 * bonus is only looked at: "Heimlichkeit (GES) +5" becomes "Stealth +5", and "Geschichte: +3"
 * becomes "History: +3". A "Histoire 12" stays as it is, since it has no sign. The flag "g" is
 * required, as replaceAll throws for a pattern without it.
 */
const skillOf = (names: string) =>
  new RegExp(String.raw`(?<!\p{L})(?:${names})(?:[^\S\n]*\([^()\n]*\))?(?=[^\S\n]*:?[^\S\n]*[+-]\d)`, 'giu')

/**
 * Each row comes with the function that makes its pattern, as the three kinds may stand in
 * different places. Patterns are made only when englishLabels needs them, for one column of a row
 * at a time. The order here is the order of replacement: labels first, then classes, then skills,
 * each working on what the ones before it have left. On a sheet, all three kinds count towards the
 * number of finds that decides whether it is in another language.
 */
const rows = [
  ...labels.map((row) => [row, labelOf] as const),
  ...classes.map((row) => [row, classOf] as const),
  ...skills.map((row) => [row, skillOf] as const),
]

/** Nobody else writes these; many an English form is filled in in another language. */
const english = /\b(?:strength|dexterity|wisdom|wis|hit points|armou?r class|equipment|speed)\b/i

/**
 * Puts our labels into a text of the same sheet, where the sheet has those of another language. A few could be chance, such
 * as a "Force" in English, and half of the abilities are alike: a sheet that is read by those alone has tens in the others.
 */
export function englishLabels(sheet: string, isStatblock = false): (text: string) => string {
  // One of these words anywhere on the sheet is enough to leave every text as it is, however many
  // foreign labels stand beside it; the blanks before colons and dice such as "9W8" then stay,
  // too. The decision is made once, from the whole sheet, so that its single texts are all treated
  // alike even where one of them has no telling word. The pattern has no "g", so test keeps no
  // position between calls.
  if (english.test(sheet)) return (text) => text
  // A short statblock has two. Its creature may be called "Magier" or "Familiar", and no class or companion is looked for.
  const sought = isStatblock ? rows.filter(([[ours]]) => /^(?:Name|[A-Z]+)$/.test(ours)) : rows
  // The number is the column of a row, with ours at 0 and German to Polish at 1 to 5. For each
  // language this keeps the patterns that occur on the sheet at all: a label counts once, however
  // often it stands there, and one that two languages share, such as "Idiomas", counts for both.
  // Each row needs all five columns, since an empty pattern would match an empty line and put our
  // label there. As search ignores the position that "g" patterns keep, the same ones can serve
  // replaceAll later.
  const languages = [1, 2, 3, 4, 5].map((language) =>
    sought
      .map(([row, patternOf]) => [row[0], patternOf(row[language] ?? '')] as const)
      .filter(([, theirs]) => sheet.search(theirs) >= 0),
  )
  // The language with the most finds wins, and on a tie the earlier column: with six each for
  // Spanish and Portuguese, it is Spanish. Only its patterns are used, so labels of a second
  // language stay. Exactly four finds are enough for a sheet, and two for a statblock; with fewer,
  // texts come back unchanged. Otherwise the labels go first and the general forms after them: "1.
  // Grad (4 Plätze)" turns into "1. Grad (4 Slots)" and then "Level 1 (4 Slots)", and "9W8" into
  // "9d8".
  const found = languages.reduce((most, other) => (other.length > most.length ? other : most))
  if (found.length < (isStatblock ? 2 : 4)) return (text) => text
  return (text) =>
    found
      .reduce((read, [ours, theirs]) => read.replaceAll(theirs, ours), text)
      // The French leave a blank before it.
      .replaceAll(/[^\S\n]+:/g, ':')
      // "1. Grad (4 Plätze)", "9W8"
      .replaceAll(/\b([1-9])\. Grad\b/gi, 'Level $1')
      .replaceAll(/(?<=\d)[wk](?=\d)/gi, 'd')
}
