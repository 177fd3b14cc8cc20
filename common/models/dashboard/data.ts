import type { StatisticsData } from "../../../shared/types/statistics.ts";

/** The insurer's indicators as the statistics page shows them. */
export const statisticsData = {
  vszp: {
    kef: [
      {
        title: "Návštevy",
        subtitle: "návšt./pac.",
        description: "Ukazovateľ Priemerný počet návštev na kapitovaného poistenca.",
        avg: 2.41,
        break: 2.02,
        breakDown: true,
        total: 6563,
        value: 2191,
        weight: 0.3,
      },
      {
        title: "Lieky do 60r.",
        subtitle: "EUR/pac.",
        description: "Náklady na lieky na ošetreného poistenca (vrátane diet.potravín a zdr. pomôcok).",
        avg: 14,
        break: 16.03,
        breakDown: false,
        total: 13307,
        value: 815,
        weight: 0,
      },
      {
        title: "Lieky nad 60r.",
        subtitle: "EUR/pac.",
        description: "Náklady na lieky na ošetreného poistenca (vrátane diet.potravín a zdr. pomôcok).",
        avg: 45.81,
        break: 50.76,
        breakDown: false,
        total: 27299,
        value: 576,
        weight: 0.2,
      },
      {
        title: "SVLZ",
        subtitle: "EUR/pac.",
        description: "Náklady na spoločné vyšetrovacie a liečebné zložky na ošetreného poistenca.",
        avg: 5.67,
        break: 6.93,
        breakDown: false,
        total: 9677,
        value: 1386,
        weight: 0,
      },
    ],
    podielKef: { 0: 2.4, 20: 1.3, 30: 5.6, 40: 2.7, 50: 8.4, 60: 9.1, 70: 31.2, 80: 13.1, 100: 26.3 },
  },
} satisfies StatisticsData;
