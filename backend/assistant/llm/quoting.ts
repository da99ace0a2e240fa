// Texts of the workspace on their way to the model. They can come from anywhere, so nothing in
// them may look like the frame around them, or like a proposal that the model only has to repeat.
export function quoted(text: string): string {
  return text.replace(/```(?=action)/g, '``` ').replace(/<(?=\/?(?:item|workspace)\b)/gi, '‹')
}

// What the model repeats of them, as it stands in the workspace.
export function unquoted(text: string): string {
  return text.replace(/``` (?=action)/g, '```').replace(/‹(?=\/?(?:item|workspace)\b)/gi, '<')
}

export function attribute(text: string): string {
  return quoted(text).replace(/\s+/g, ' ').replaceAll('"', '”').slice(0, 200)
}
