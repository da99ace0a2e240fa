// Stylesheets are imported for their effect.
declare module '*.css'

// As text, for documents of their own.
declare module '*.css?inline' {
  const css: string
  export default css
}
