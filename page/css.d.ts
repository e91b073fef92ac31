// Style sheets are imported for their effect; the page's builder takes them out of the script.
declare module '*.css'
