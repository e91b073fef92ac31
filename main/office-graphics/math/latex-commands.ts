// Which LaTeX command stands for which character.

/** The first command of a character is the one that is written. */
const LATEX_SYMBOLS =
  'alpha α beta β gamma γ delta δ epsilon ε zeta ζ eta η theta θ vartheta ϑ iota ι kappa κ lambda λ mu μ nu ν xi ξ pi π rho ρ sigma σ ' +
  'tau τ upsilon υ phi φ varphi ϕ chi χ psi ψ omega ω Gamma Γ Delta Δ Theta Θ Lambda Λ Xi Ξ Pi Π Sigma Σ Upsilon Υ Phi Φ Psi Ψ Omega Ω ' +
  'infty ∞ pm ± mp ∓ times × div ÷ cdot ⋅ ast * le ≤ ge ≥ ne ≠ approx ≈ equiv ≡ sim ∼ propto ∝ to → leftarrow ← leftrightarrow ↔ ' +
  'Rightarrow ⇒ Leftarrow ⇐ Leftrightarrow ⇔ partial ∂ nabla ∇ in ∈ notin ∉ subset ⊂ supset ⊃ subseteq ⊆ supseteq ⊇ cup ∪ cap ∩ ' +
  'forall ∀ exists ∃ wedge ∧ vee ∨ neg ¬ angle ∠ perp ⊥ parallel ∥ ldots … cdots ⋯ vdots ⋮ ddots ⋱ prime ′ circ ∘ degree ° bullet ∙ ' +
  'star ⋆ emptyset ∅ hbar ℏ ell ℓ Re ℜ Im ℑ aleph ℵ therefore ∴ because ∵'

const NARY_OPS = 'sum ∑ prod ∏ coprod ∐ bigcup ⋃ bigcap ⋂ int ∫ iint ∬ iiint ∭ oint ∮'

export const symbolCommands = commandsOf(LATEX_SYMBOLS)
export const naryCommands = commandsOf(NARY_OPS)

export const accentCommands = new Map([
  ['\u0302', 'hat'],
  ['\u0304', 'bar'],
  ['\u20D7', 'vec'],
  ['\u0307', 'dot'],
  ['\u0308', 'ddot'],
  ['\u0303', 'tilde'],
  ['\u030C', 'check'],
  ['\u0306', 'breve'],
])

export const LATEX_FUNCTIONS = new Set(
  'sin cos tan cot sec csc sinh cosh tanh coth arcsin arccos arctan ln log exp max min sup inf arg det gcd deg dim ker mod'.split(' '),
)

/** Opening and closing character of a matrix, a blank between them, to the environment that draws both. */
export const matrixEnvs = new Map([
  ['( )', 'pmatrix'],
  ['[ ]', 'bmatrix'],
  ['{ }', 'Bmatrix'],
  ['| |', 'vmatrix'],
  ['\u2016 \u2016', 'Vmatrix'],
  ['{ ', 'cases'],
])

/** What is written after `\left` and `\right`; nothing at all is a dot. */
export const delimTokens = new Map([
  ['', '.'],
  ['(', '('],
  [')', ')'],
  ['[', '['],
  [']', ']'],
  ['|', '|'],
  ['{', '\\{'],
  ['}', '\\}'],
  ['\u2016', '\\|'],
  ['\u27E8', '\\langle'],
  ['\u27E9', '\\rangle'],
  ['\u230A', '\\lfloor'],
  ['\u230B', '\\rfloor'],
  ['\u2308', '\\lceil'],
  ['\u2309', '\\rceil'],
])

function commandsOf(table: string): ReadonlyMap<string, string> {
  return new Map(Array.from(table.matchAll(/(\w+) (\S+)/gu), ([, command, character]) => [character!, command!]))
}
