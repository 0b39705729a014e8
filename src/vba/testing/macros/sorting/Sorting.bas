Attribute VB_Name = "Sorting"
Option Explicit

' Two ways to sort, and a search in what they leave.
Public Sub Main()
    Dim numbers As Variant
    numbers = Array(42, 7, 19.5, -3, 7, 1000, 0)
    BubbleSort numbers
    Debug.Print Join(numbers, "; ")

    Dim names() As String
    names = Split("Meier,Adams,Zola,Brecht,adams", ",")
    QuickSort names, LBound(names), UBound(names)
    Debug.Print Join(names, " ")
    Debug.Print Find(names, "Zola"), Find(names, "Kafka")
End Sub

Private Sub BubbleSort(values As Variant)
    Dim i As Long, j As Long, temp As Variant
    For i = LBound(values) To UBound(values) - 1
        For j = i + 1 To UBound(values)
            If values(i) > values(j) Then
                temp = values(i)
                values(i) = values(j)
                values(j) = temp
            End If
        Next j
    Next i
End Sub

Private Sub QuickSort(list() As String, ByVal first As Long, ByVal last As Long)
    Dim low As Long, high As Long
    Dim pivot As String, temp As String
    low = first
    high = last
    pivot = list((first + last) \ 2)
    Do While low <= high
        Do While StrComp(list(low), pivot, vbTextCompare) < 0
            low = low + 1
        Loop
        Do While StrComp(pivot, list(high), vbTextCompare) < 0
            high = high - 1
        Loop
        If low <= high Then
            temp = list(low): list(low) = list(high): list(high) = temp
            low = low + 1
            high = high - 1
        End If
    Loop
    If first < high Then QuickSort list, first, high
    If low < last Then QuickSort list, low, last
End Sub

Private Function Find(list() As String, ByVal wanted As String) As Long
    Dim i As Long
    Find = -1
    For i = LBound(list) To UBound(list)
        If list(i) = wanted Then
            Find = i
            Exit Function
        End If
    Next
End Function
