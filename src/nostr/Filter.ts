/** Which events a subscription asks for. What is left out does not matter. */
export interface Filter {
  ids?: string[];
  authors?: string[];
  kinds?: number[];
  '#e'?: string[];
  '#p'?: string[];
  '#P'?: string[];
  '#d'?: string[];
  '#t'?: string[];
  '#h'?: string[];
  '#bolt11'?: string[];
  since?: number;
  until?: number;
  limit?: number;
  search?: string;
}
