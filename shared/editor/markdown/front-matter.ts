import { stringify } from 'yaml'

// What stands above a page that is written as a Markdown file.
export function buildMarkdownFrontmatter(page: {
  title: string
  tags: readonly string[]
  created?: string | undefined
  // What else is known of it.
  rest?: Readonly<Record<string, string>>
}): string {
  const fields = {
    title: page.title,
    ...(page.tags.length > 0 && { tags: page.tags }),
    ...(page.created && { created: page.created }),
    ...page.rest,
  }
  return `---\n${stringify(fields).trimEnd()}\n---\n\n`
}
