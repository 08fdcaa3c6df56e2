import { type ClassValue, clsx } from 'clsx'
import { twMerge } from 'tailwind-merge'

/** Joins class names; of two utilities that contradict each other the later one holds. */
export function classNames(...parts: ClassValue[]): string {
  return twMerge(clsx(parts))
}
