import { createContext, useContext } from 'react'

export const SamplesInEnglish = createContext(false)

// What the samples say. They belong to this page only and are not in the catalogue.
export function useSample(): (russian: string, english: string) => string {
  const isEnglish = useContext(SamplesInEnglish)
  return (russian, english) => (isEnglish ? english : russian)
}
