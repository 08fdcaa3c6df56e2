import type { PropertyType } from '#model/records/property/property-particulars.ts'
import { Emblem } from './emblem.tsx'
import { navigationIcons } from './navigation-icons.ts'
import { iconOfName } from './resolve-fantasy-icon.ts'
import { workRules } from './work-rules.ts'

/** Other types say less than a name does. All of these are among the emblems of works. */
const typeIcons: Partial<Record<PropertyType, string>> = {
  inn: 'bed.svg',
  keep: 'castle.svg',
  tower: 'stone-tower.svg',
  homestead: 'barn.svg',
  land: 'wooden-fence.svg',
}

interface PropertyEmblemProps {
  name: string
  type: PropertyType | undefined
  isShip?: boolean | undefined
  size: number
  /** Without a tile, in the colour of the text around it. */
  plain?: boolean
}

/** Stands for a house, its land or a ship that has no picture. */
export function PropertyEmblem({ name, type, isShip = false, size, plain = false }: PropertyEmblemProps) {
  const icon = isShip
    ? `${navigationIcons.Ship}.svg`
    : ((type && typeIcons[type]) ?? iconOfName(workRules, name) ?? `${navigationIcons.House}.svg`)
  return <Emblem icon={icon} size={size} className={plain ? 'fantasy-icon--plain' : undefined} />
}
