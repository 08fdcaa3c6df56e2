/*
 * Defines what can be recorded about a property, along with the closed lists of types and
 * conditions and the labels for them. The lists feed both the schema and the label tables, so they
 * can't drift apart unnoticed.
 */
import { z } from '../../base/schema.ts'
import { image } from '../fields.ts'
import { openRecord } from '../open-record.ts'

export const propertyTypes = ['residence', 'inn', 'keep', 'tower', 'homestead', 'workshop', 'land', 'other'] as const
export const propertyConditions = ['ready', 'maintained', 'repairs', 'ruin'] as const

export type PropertyType = (typeof propertyTypes)[number]
export type PropertyCondition = (typeof propertyConditions)[number]

/**
 * The record type demands a label for each property type, so a type added to the list above fails
 * to compile until it is named here.
 */
export const propertyTypeLabels: Readonly<Record<PropertyType, string>> = {
  residence: 'Residence',
  inn: 'Inn & tavern',
  keep: 'Keep & castle',
  tower: 'Tower',
  homestead: 'Homestead',
  workshop: 'Workshop',
  land: 'Land',
  other: 'Other property',
}

export const propertyConditionLabels: Readonly<Record<PropertyCondition, string>> = {
  ready: 'Ready to occupy',
  maintained: 'Well maintained',
  repairs: 'Needs repairs',
  ruin: 'Ruined',
}

/**
 * The limit counts for each picture by itself: three of 100,000 pass, one of 100,001 doesn't.
 */
const propertyImage = image.refine((picture) => picture.length <= 100_000, 'A property’s picture is too large.')

/** What is known of a property. */
export const propertyParticularsSchema = openRecord({
  type: z.enum(propertyTypes),
  condition: z.enum(propertyConditions).optional(),
  rooms: z.int().min(0).max(10_000).optional(),
  size: z.string().max(100).optional(),
  address: z.string().max(160).optional(),
  seller: z.string().max(160).optional(),
  features: z.array(z.string().trim().min(1).max(80)).max(12).optional(),
  images: z.array(propertyImage).max(3).optional(),
})

export type PropertyParticulars = z.infer<typeof propertyParticularsSchema>
