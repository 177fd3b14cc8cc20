/** The back of the request. */
import { html } from "../runtime/index.ts";

/**
 * Holds no values of a patient or a record, so the markup is built once, when the module is
 * loaded, and serves each request alike. The request form wraps it in its own "instructions"
 * element and puts the date and the line for the patient's signature right below it. That is why
 * the consent has to stay the last paragraph: the signature would otherwise stand under some other
 * text. What depends on the print job, such as the date, belongs in the form and not here, where
 * no job is at hand.
 */
export default html`<h2>Informácia pre lekára</h2>
  <ol>
    <li>Za prípravu pacienta na vyšetrenie zodpovedá odosielajúci lekár, ktorý pacienta o vyšetrení aj poučí.</li>
    <li>K žiadanke treba priložiť zdravotnú dokumentáciu, chorobopis a najmä dokumentáciu z predchádzajúcich
      vyšetrení.</li>
    <li>Pacient s poruchou vedomia, nepokojný pacient, malé dieťa alebo pacient so zlyhávaním životných funkcií
      potrebuje sedáciu, ktorá sa vopred dohodne s lekármi anestéziológie a intenzívnej medicíny a podáva sa v spolupráci
      s nimi.</li>
    <li>U žien v plodnom veku treba poznať možnosť gravidity. V gravidite sa volia len vyšetrenia z vitálnej
      indikácie.</li>
  </ol>
  <h3>RTG vyšetrenia</h3>
  <p>Na intravenóznu urografiu a všade, kde sa predpokladá vnútrožilové podanie kontrastnej látky, príde pacient nalačno a
    pripravený podľa rizikovej skupiny. Ostatné natívne snímky nevyžadujú osobitnú prípravu. Diabetika treba ohlásiť pri
    objednaní. Dieťa prichádza v sprievode dospelej osoby.</p>
  <h3>USG vyšetrenia</h3>
  <p>Ultrazvukové vyšetrenie brucha sa robí nalačno: nejesť, nepiť, nefajčiť, nežuť žuvačku. Ostatné ultrazvukové vyšetrenia
    nevyžadujú prípravu. Pred vyšetrením močového mechúra a malej panvy pacient vypije 0,5 až 1 liter tekutiny a 1 až 2
    hodiny nemočí.</p>
  <h3>Mamografické vyšetrenia</h3>
  <p>Preventívna mamografia sa robí od 40 rokov veku, pri pozitívnej rodinnej anamnéze skôr. Pred vyšetrením nepoužiť
    dezodorant. Priniesť snímky z predchádzajúceho vyšetrenia.</p>
  <p><i>Denzitometria</i> nevyžaduje prípravu. <i>Intervencia</i>: pacienta poučí odosielajúci lekár a rádiológ, ktorý
    výkon robí.</p>
  <h2>Informácia pre pacienta - súhlas s vyšetrením</h2>
  <p>Potvrdzujem, že som bol(a) podľa § 6 zákona č. 576/2004 Z. z. o zdravotnej starostlivosti poučený(á) o účele, povahe,
    priebehu, možných rizikách a komplikáciách poskytnutia zdravotnej starostlivosti. S vyšetrením súhlasím, čo potvrdzujem
    svojím podpisom.</p>`;
