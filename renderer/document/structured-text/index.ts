/*
 * Picks the printer by language: `json` goes to the JSON one, anything else to the XML one, whose
 * result returns unchanged.
 */
import type { StructuredLanguage } from '../../../shared/code/detection/json-like'
import { prettyPrintJson, type TextTransformResult } from './json'
import { prettyPrintXml } from './xml'

export { prettyPrintJson, prettyPrintXml, type TextTransformResult }

export function prettyPrintStructured(
  text: string,
  language: StructuredLanguage,
): TextTransformResult {
  return language === 'json' ? prettyPrintJson(text) : prettyPrintXml(text)
}
