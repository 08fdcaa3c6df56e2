import { z } from '../base/schema.ts'

/** A record that keeps further fields as they are, typed by those it names. */
export function openRecord<Shape extends z.core.$ZodLooseShape>(shape: Shape) {
  return z.looseObject(shape) as z.ZodObject<Shape, z.core.$strip>
}
