import { type ClassValue, clsx } from 'clsx'
import { extendTailwindMerge } from 'tailwind-merge'

// Joins class lists; of two that say the same thing, the later one holds.
export function cn(...classes: ClassValue[]): string {
  return merge(clsx(classes))
}

// The names of styles/theme.css: unknown, "text-chrome-xs" would pass for a
// colour and be dropped beside one.
const merge = extendTailwindMerge({
  extend: {
    theme: {
      text: [
        'compact',
        ...['xs', 'sm', 'md', 'lg'].map(step => `chrome-${step}`),
        ...['page', 'page-title', 'page-h1', 'page-h2', 'page-h3', 'page-table'],
      ],
      font: ['ui', 'code'],
      'font-weight': ['text', 'current', 'heading', 'strong'],
      spacing: ['control-sm', 'control', 'control-lg', 'bar', 'bar-toolbar', 'bar-status'],
      shadow: ['float', 'dialog', 'current-row'],
    },
  },
})
