// What the arguments of functions are called. Languages that have no names of their own for functions show the English ones.

import { getUiLang } from '../../../common'
import { argumentsOf } from './functions'

/** Without brackets and the numbers at their end. What is the same in English is missing. */
const PORTUGUESE = `
  abs_num tipo_ref actual_range intervalo_observado angle ângulo array matriz array_x matriz_x array_y matriz_y
  average_range intervalo_média bins_array matriz_classes bottom mínimo by_array por_matriz by_col por_coluna calc_method método_cálculo
  calculation cálculo coefficients coeficientes col_delimiter separador_colunas col_index_num núm_coluna col_num núm_coluna cols colunas
  column_num núm_coluna columns colunas const constante cost custo coupon cupão criteria critérios criteria_range intervalo_critérios
  cumulative cumulativo data_array matriz_dados database base_dados date data date_purchased data_compra date_text texto_data dates datas
  day dia days dias decimal_dollar valor_decimal decimal_separator separador_decimal decimals casas_decimais default predefinição
  deg_freedom graus_liberdade delimiter separador denominator denominador dimension dimensão discount desconto
  basis tipo_base effect_rate taxa_efetiva end_date data_fim end_period período_fim error_val valor_erro exactly_once só_uma_vez
  expected_range intervalo_esperado expression expressão factor fator field campo finance_rate taxa_financiamento find_text texto_procurado
  first_interest primeiros_juros first_period primeiro_período form forma format formato format_text formato fraction fração
  fractional_dollar valor_fracionário frequency frequência friendly_name nome_mostrado from_unit de_unidade function_num núm_função
  fv valor_futuro group_separator separador_milhares guess estimativa height altura holidays feriados hour hora i_num parte_imaginária
  if_empty se_vazio if_not_found se_não_encontrar ignore ignorar ignore_empty ignorar_vazias include incluir index_num núm_índice
  info_type tipo_informação initial_value valor_inicial instance_num núm_ocorrência integer inteiro inumber núm_complexo
  investment investimento issue emissão known_xs x_conhecidos known_ys y_conhecidos life vida_útil link_location endereço logical lógico
  logical_test condição lookup_array matriz_procura lookup_value valor_procurado lookup_vector vetor_procura lower_limit limite_inferior
  match_end até_ao_fim match_mode modo_correspondência match_type tipo_correspondência maturity vencimento max máximo
  max_range intervalo_máximos mean média method método min mínimo min_length comprimento_mínimo min_range intervalo_mínimos minute minuto
  mode modo month mês months meses multiple múltiplo name nome name_value valor_nome new_text texto_novo new_xs x_novos
  no_commas sem_separadores no_switch sem_mudança nominal_rate taxa_nominal nper núm_períodos npery períodos_por_ano num_chars núm_caracteres
  num_digits casas_decimais number núm number_chosen núm_escolhidos number_f núm_insucessos number_pop tamanho_população
  number_s núm_sucessos number_sample tamanho_amostra number_times núm_vezes numerator numerador old_text texto_antigo options opções order ordem
  pad_with preencher_com par valor_nominal parameter parâmetro per período percent percentagem period período places casas pmt pagamento
  population_s sucessos_população power potência pr preço principal capital prob_range intervalo_prob probability probabilidade
  probability_s prob_sucesso pv valor_atual quart quartil radix base range intervalo range_lookup procura_aproximada rate taxa
  real_num parte_real redemption resgate ref_text texto_ref reference referência reinvest_rate taxa_reinvestimento
  result resultado result_vector vetor_resultado return_array matriz_resultado return_type tipo_resultado row_delimiter separador_linhas
  row_index_num núm_linha row_num núm_linha rows linhas salvage valor_residual sample_s sucessos_amostra scan_by_column por_coluna
  schedule taxas search_mode modo_procura second segundo serial_number data settlement liquidação sheet_text nome_folha
  shift_amount núm_bits significance múltiplo size tamanho sort_index índice_ordenação sort_order ordem standard_dev desvio_padrão
  start início start_date data_início start_num núm_inicial start_period período_início stats estatísticas step passo suffix sufixo
  sum_range intervalo_soma table_array matriz_tabela tails caudas text texto time_text texto_hora to_unit para_unidade top máximo
  trials tentativas type tipo unit unidade upper_limit limite_superior value valor value_if_error valor_se_erro
  value_if_false valor_se_falso value_if_na valor_se_nd value_if_true valor_se_verdadeiro values valores vector vetor
  weekend fim_de_semana width largura within_text no_texto wrap_count núm_por_linha x_num núm_x x_range intervalo_x y_num núm_y year ano
  yld rendimento
`
/**
 * Words are taken two by two, and a line break counts as any other space: "abs_num tipo_ref
 * actual_range intervalo_observado" gives abs_num → tipo_ref and actual_range →
 * intervalo_observado. A name therefore can't contain a space, which is why its parts are joined
 * by underscores. One word too many or too few shifts every pair after it, so that translations
 * become keys, and a last word without a partner is dropped without an error. Should an English
 * name be entered twice, the later entry wins. The map is built once, when the module loads,
 * whatever the language is.
 */
const PORTUGUESE_NAMES = new Map(
  Array.from(PORTUGUESE.matchAll(/(\S+)\s+(\S+)/g), ([, english, local]): [string, string] => [english!, local!]),
)

/** As `argumentsOf`, in the user's language. */
export function argumentNames(english: string): readonly string[] | undefined {
  // Undefined passes through in both branches below, so callers have to expect it just as they do
  // from `argumentsOf`. The language is asked for at each call and nothing is kept between calls,
  // so a change of language shows at the next one.
  const names = argumentsOf(english)
  // Only the first run of letters is replaced, with the parts that underscores join to it;
  // brackets and a number at the end stay where they are. "[value2]" looks up "value" and becomes
  // "[valor2]", and "criteria_range1" becomes "intervalo_critérios1". Because the run takes in the
  // underscores, "lookup_value" is looked up whole and not as "lookup". A word that the table
  // lacks, such as "lambda", stays English, and a name without letters is left alone. The pattern
  // ignores case but the map does not, so keys must be written exactly as the names are. Other
  // languages get the list of `argumentsOf` itself, not a copy.
  return getUiLang() === 'pt' ? names?.map(name => name.replace(/[a-z]+(?:_[a-z]+)*/i, word => PORTUGUESE_NAMES.get(word) ?? word)) : names
}
