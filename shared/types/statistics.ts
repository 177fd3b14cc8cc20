/** The insurers' indicators, as the statistics page shows them. */
export interface StatisticsData {
  vszp?: {
    kef: readonly IndicatorItem[];
    podielKef: { readonly [share: number]: number };
  };
}

export interface IndicatorItem {
  title: string;
  /** The unit. */
  subtitle: string;
  description: string;
  avg: number;
  /** From here on the insurer pays less. */
  break: number;
  /** The threshold lies below the average. */
  breakDown: boolean;
  /** Visits, or costs in EUR … */
  total: number;
  /** … of so many patients. */
  value: number;
  weight: number;
}
