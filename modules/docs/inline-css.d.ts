/** A style sheet as text, for documents of their own. */
declare module '*.css?inline' {
  const text: string
  export default text
}
